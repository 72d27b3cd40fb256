/*
 * Ranks the waiters by revenue and compares them with the best one. The sorted copy feeds the
 * cards, the table and the scale of the productivity bars, so the first row is also the waiter
 * named in the card. An empty list ends in a notice before any average is worked out.
 */
import { formatCurrency } from '@renderer/lib';
import { type Column, Table } from '@renderer/ui';
import type { WaiterSales } from '@shared/channels/reports';
import { sumMoney } from '@shared/utils/money';
import { CircleDollarSign, Trophy, Users } from 'lucide-react';

import { NothingToReport, Share, StatCard } from './shared';

export function WaiterTab({ data }: { data: WaiterSales[] }) {
  // `sort` changes the array in place, so it gets a copy and leaves the prop alone.
  const ranking = [...data].sort((a, b) => b.totalRevenue - a.totalRevenue);
  const [best] = ranking;
  // After this check there is at least one waiter, so the average below never divides by 0.
  if (!best) return <NothingToReport icon={Users} text="Nenhum dado de garçons disponível para este período." />;

  const total = sumMoney(ranking.map(({ totalRevenue }) => totalRevenue));
  // Built inside the component, because the productivity column needs `best`.
  const columns: Column<WaiterSales>[] = [
    {
      key: 'name',
      header: 'Garçom',
      // A missing name and an empty one both end in "?", since the first character of an empty
      // text is undefined. The name itself needs `||` to replace the empty text too.
      cell: ({ waiterName }) => (
        <span className="flex items-center gap-3 font-semibold">
          <span
            aria-hidden
            className="bg-brand/10 text-brand flex size-9 shrink-0 items-center justify-center rounded-full"
          >
            {waiterName?.[0] ?? '?'}
          </span>
          {waiterName || 'Desconhecido'}
        </span>
      ),
    },
    { key: 'orders', header: 'Atendimentos', cell: ({ ordersCount }) => `${ordersCount} pedidos`, align: 'center' },
    {
      key: 'revenue',
      header: 'Faturamento Total',
      cell: ({ totalRevenue }) => <strong className="text-brand">{formatCurrency(totalRevenue)}</strong>,
      align: 'right',
    },
    { key: 'ticket', header: 'Ticket Médio', cell: (row) => formatCurrency(row.avgOrderValue), align: 'right' },
    {
      key: 'productivity',
      header: 'Produtividade',
      // The bar is relative to the best waiter, not to the total. With revenues of 5000 and 2000,
      // the bars are 100% and 40% full. If the best has 0, all bars stay empty.
      cell: ({ totalRevenue }) => (
        <Share percent={best.totalRevenue > 0 ? (totalRevenue / best.totalRevenue) * 100 : 0} color="bg-success" />
      ),
      align: 'right',
      className: 'max-md:hidden',
    },
  ];
  // The average counts each row, even a waiter without revenue: 5000, 2000 and 0 give about 2333.
  return (
    <div className="space-y-5">
      <div className="grid gap-4 md:grid-cols-3">
        <StatCard title="Total em Vendas" value={formatCurrency(total)} icon={CircleDollarSign} color="green" />
        <StatCard title="Média por Garçom" value={formatCurrency(total / ranking.length)} icon={Users} color="blue" />
        <StatCard title="Melhor Performance" value={best.waiterName || '-'} icon={Trophy} color="amber" />
      </div>
      <Table label="Garçons" columns={columns} rows={ranking} rowKey={({ waiterId }) => waiterId} />
    </div>
  );
}
