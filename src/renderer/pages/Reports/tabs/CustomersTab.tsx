/*
 * Shows how many customers of the period are new and how many came back, what they spend on
 * average, and who bought the most. The component holds no state: it works out the return rate and
 * passes the other figures on to cards, a donut and a ranked list. The donut and the rate come
 * from the same two counts, so they agree with each other.
 */
import { Donut } from '@renderer/components/Charts/Donut';
import { formatCurrency } from '@renderer/lib';
import { Card } from '@renderer/ui';
import type { CustomerReport } from '@shared/channels/reports';
import { Receipt, Repeat, UserPlus } from 'lucide-react';

import { chartColor } from '../palettes';
import { StatCard } from './shared';

/**
 * Pale grey for the returning customers, so that the slice of new customers stands out.
 */
const FADED = '#cbd5e1';

export function CustomersTab({ data }: { data: CustomerReport }) {
  const { newCustomers, returningCustomers, avgTicket, topCustomers } = data;
  // The share of returning customers among both groups. With 30 new and 10 returning ones it is 10
  // / 40, so 25%. The addition runs before the `||`, so a period without customers divides by 1
  // and gives 0% instead of NaN.
  const returnRate = Math.round((returningCustomers / (newCustomers + returningCustomers || 1)) * 100);
  // The ranking numbers come from the position in `topCustomers`, which is neither sorted nor cut
  // here. The data must therefore arrive with the biggest buyer first.
  return (
    <div className="space-y-5">
      <div className="grid gap-4 md:grid-cols-3">
        <StatCard title="Novos Clientes" value={newCustomers} description="Cadastrados no período" icon={UserPlus} />
        <StatCard title="Frequência" value={`${returnRate}%`} description="Taxa de retorno" icon={Repeat} />
        <StatCard title="Ticket Médio" value={formatCurrency(avgTicket)} icon={Receipt} />
      </div>
      <div className="grid items-start gap-5 xl:grid-cols-2">
        <Card title="Novos vs Recorrentes">
          <Donut
            label="Clientes novos e recorrentes"
            innerRadius={70}
            outerRadius={100}
            slices={[
              { name: 'Novos', value: newCustomers, color: chartColor(0) },
              { name: 'Recorrentes', value: returningCustomers, color: FADED },
            ]}
          />
        </Card>
        <Card title="Top 10 Compradores" flush>
          {topCustomers.length === 0 && <p className="text-muted px-5 py-4">Nenhum cliente comprou neste período.</p>}
          <ol className="divide-line divide-y">
            {topCustomers.map(({ id, name, spent, orderCount }, position) => (
              <li key={id} className="flex items-center gap-3 px-5 py-2.5">
                <span className="bg-brand/10 text-brand flex size-8 shrink-0 items-center justify-center rounded-full text-sm font-bold">
                  {position + 1}
                </span>
                <span className="min-w-0 flex-1">
                  <span className="block truncate font-semibold">{name}</span>
                  <span className="text-muted text-sm">{orderCount} pedidos</span>
                </span>
                <strong>{formatCurrency(spent)}</strong>
              </li>
            ))}
          </ol>
        </Card>
      </div>
    </div>
  );
}
