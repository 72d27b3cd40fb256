/*
 * Shows the sales of a period: totals, orders per day and channel, revenue per payment method, and
 * a list of days. The totals are added up from the same daily rows that feed the chart and the
 * table, while payments and cancellations arrive as separate figures. The chart draws a fixed set
 * of channels, and its description names the other channels that had orders. There is no state,
 * and the arrays from the props are copied before their order changes.
 */
import { Donut } from '@renderer/components/Charts/Donut';
import {
  AXIS,
  ChartFigure,
  chartSize,
  ChartTooltip,
  FadingArea,
  formatTick,
  HorizontalLines,
} from '@renderer/components/Charts/frame';
import { formatCurrency, paymentMethodLabel } from '@renderer/lib';
import { Card, type Column, Table } from '@renderer/ui';
import type { SalesByMethod, SalesOfPeriod } from '@shared/channels/reports';
import { ORDER_SOURCES, type OrderSource } from '@shared/types/values';
import { channelLabel } from '@shared/utils/channel-label';
import { formatDay } from '@shared/utils/dates';
import { groupBy } from '@shared/utils/group-by';
import { sumMoney } from '@shared/utils/money';
import { Ban, CircleDollarSign, Receipt, ShoppingBag } from 'lucide-react';
import { AreaChart, Legend, XAxis, YAxis } from 'recharts';

import { chartColor, REPORT_SOURCE_COLORS } from '../palettes';
import { StatCard } from './shared';

export interface SalesReport {
  /** The sales of each day, oldest first. */
  sales: SalesOfPeriod[];
  /**
   * Several entries may stand for one payment method under different names. They are merged by
   * label before they are drawn.
   */
  payments: SalesByMethod[];
  cancelled: number;
}

/**
 * The order here is the order of the stacked areas and of the legend. Each channel needs an entry
 * in `REPORT_SOURCE_COLORS`, because the chart reads its colour without a fallback.
 */
const DRAWN_CHANNELS: OrderSource[] = ['whatsapp', 'ifood', 'counter', 'manual'];

const COLUMNS: Column<SalesOfPeriod>[] = [
  { key: 'date', header: 'Data', cell: ({ date }) => formatDay(date) },
  {
    key: 'channels',
    header: 'Canal',
    // A day without any source gives an empty text, which becomes a dash.
    cell: ({ bySource }) => Object.keys(bySource).map(channelLabel).join(', ') || '-',
  },
  { key: 'total', header: 'Total', cell: ({ revenue }) => formatCurrency(revenue), align: 'right' },
];

export function SalesTab({ data: { sales, payments, cancelled } }: { data: SalesReport }) {
  // The sum of all days, including orders from channels that the chart leaves out.
  const revenue = sumMoney(sales.map((day) => day.revenue));
  // Also the divisor of the average ticket. That is the revenue of the period per order, not the
  // mean of the daily averages: 1200 from 48 orders gives 25. Without orders, 0 is shown instead
  // of a division by zero.
  const orderCount = sales.reduce((sum, day) => sum + day.orderCount, 0);
  // The areas share one `stackId`, so the upper edge is the number of orders from the drawn
  // channels together. A channel missing on a day counts as 0, which keeps the stack unbroken, and
  // `itemSorter={null}` keeps the legend in the order of `DRAWN_CHANNELS`. The table shows the
  // newest day first. `reverse` changes an array in place, so it works on a copy; otherwise it
  // would turn the prop around, and the chart with it.
  return (
    <div className="space-y-5">
      <div className="grid gap-4 sm:grid-cols-2 xl:grid-cols-4">
        <StatCard title="Faturamento Total" value={formatCurrency(revenue)} icon={CircleDollarSign} color="green" />
        <StatCard title="Total Pedidos" value={orderCount} icon={ShoppingBag} color="blue" />
        <StatCard title="Ticket Médio" value={formatCurrency(orderCount ? revenue / orderCount : 0)} icon={Receipt} />
        <StatCard title="Cancelados" value={cancelled} icon={Ban} color="amber" />
      </div>
      <Card
        title="Evolução de Faturamento por Canal"
        description={`Número de pedidos por dia${describeMissing(sales)}`}
      >
        <ChartFigure label="Pedidos por dia e canal">
          {/* With a single day, the chart would show no line, so the day is drawn twice. */}
          <AreaChart data={sales.length === 1 ? [...sales, ...sales] : sales} {...chartSize(320)}>
            <HorizontalLines />
            <XAxis dataKey="date" tickFormatter={dayAndMonth} minTickGap={24} {...AXIS} />
            <YAxis allowDecimals={false} tickFormatter={formatTick} {...AXIS} />
            <ChartTooltip labelFormatter={(date) => formatDay(String(date))} />
            <Legend
              verticalAlign="top"
              wrapperStyle={{ paddingBottom: 12 }}
              iconType="circle"
              itemSorter={null}
              formatter={(name) => <span className="text-ink">{name}</span>}
            />
            {DRAWN_CHANNELS.map((source) => (
              <FadingArea
                key={source}
                dataKey={({ bySource }: SalesOfPeriod) => bySource[source] ?? 0}
                name={channelLabel(source)}
                color={REPORT_SOURCE_COLORS[source]!}
                stackId="orders"
              />
            ))}
          </AreaChart>
        </ChartFigure>
      </Card>
      <div className="grid gap-5 xl:grid-cols-2">
        <Card title="Vendas por Pagamento">
          <Donut
            label="Vendas por forma de pagamento"
            format={formatCurrency}
            // Group by label, because marketplaces store "dinheiro" where the counter stores "cash".
            slices={[...groupBy(payments, ({ method }) => paymentMethodLabel(method))].map(
              ([name, sales], position) => ({
                name,
                value: sumMoney(sales.map(({ total }) => total)),
                color: chartColor(position),
              }),
            )}
          />
        </Card>
        <Card title="Lista de Vendas Recentes" flush>
          <Table
            label="Vendas por dia"
            columns={COLUMNS}
            rows={[...sales].reverse()}
            rowKey={({ date }) => date}
            className="max-h-96 rounded-none border-0"
          />
        </Card>
      </div>
    </div>
  );
}

/** Names the sources that the chart leaves out. Otherwise its numbers would seem to contradict the total above. */
function describeMissing(sales: SalesOfPeriod[]): string {
  // A source is named only if it isn't drawn and has a count above 0 on at least one day.
  const missing = ORDER_SOURCES.filter(
    (source) => !DRAWN_CHANNELS.includes(source) && sales.some(({ bySource }) => bySource[source]),
  );
  // The text continues the card's description, so it starts with a comma. Two missing sources A
  // and B give ", sem A e B", and with none missing nothing is added.
  return missing.length > 0 ? `, sem ${missing.map(channelLabel).join(' e ')}` : '';
}

/** Formats a day as "25/12". */
const dayAndMonth = (day: string): string => formatDay(day).slice(0, 5);
