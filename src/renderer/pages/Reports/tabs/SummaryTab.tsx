/*
 * Shows how today is going: revenue against yesterday, active orders, preparation time, average
 * ticket, revenue by hour and orders by channel. Most figures are shown as they arrive; the trend
 * and the average ticket are worked out here. The hourly rows serve two purposes, as they feed the
 * chart and their order counts add up to the divisor of the average ticket.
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
import { formatCurrency } from '@renderer/lib';
import { Card } from '@renderer/ui';
import type { DashboardStats } from '@shared/channels/reports';
import { channelLabel } from '@shared/utils/channel-label';
import { ChefHat, CircleDollarSign, Receipt, ShoppingBag } from 'lucide-react';
import { AreaChart, XAxis, YAxis } from 'recharts';

import { chartColor, REPORT_SOURCE_COLORS } from '../palettes';
import { StatCard } from './shared';

/** Today's figures. The period chosen at the top of the page doesn't affect them. */
export function SummaryTab({ data }: { data: DashboardStats }) {
  // `ordersBySource` maps a source to its number of orders, and each entry becomes one slice of
  // the donut.
  const { revenueToday, revenueYesterday, activeOrders, avgPrepTimeMin, chartData, ordersBySource } = data;
  // The report has no total of today's orders in use here, so it is summed over the hours. No rows
  // give 0.
  const orderCount = chartData.reduce((sum, { totalOrders }) => sum + totalOrders, 0);
  // The change in whole per cent: 1200 after 1000 gives 20, and 750 after 1000 gives -25. After a
  // day without revenue there is no base to compare with, so the trend stays undefined and
  // `StatCard` shows no badge. A change that rounds to 0 shows none either.
  const trend =
    revenueYesterday > 0 ? Math.round(((revenueToday - revenueYesterday) / revenueYesterday) * 100) : undefined;

  // The average ticket divides today's revenue by the summed hours, so both must cover the same
  // orders: 900 from 30 orders gives 30. Before the first order it is 0. In the donut, a source
  // without a colour of its own takes one from the general palette by its position, so that colour
  // can change when the entries do.
  return (
    <div className="space-y-5">
      <div className="grid gap-4 sm:grid-cols-2 xl:grid-cols-4">
        <StatCard
          title="Vendas Hoje"
          value={formatCurrency(revenueToday)}
          description={`Ontem: ${formatCurrency(revenueYesterday)}`}
          trend={trend}
          icon={CircleDollarSign}
          color="green"
        />
        <StatCard title="Pedidos Ativos" value={activeOrders} icon={ShoppingBag} color="blue" />
        <StatCard title="Tempo Médio Preparo" value={`${avgPrepTimeMin} min`} icon={ChefHat} color="amber" />
        <StatCard
          title="Ticket Médio"
          value={formatCurrency(orderCount ? revenueToday / orderCount : 0)}
          icon={Receipt}
          color="purple"
        />
      </div>
      <div className="grid gap-5 xl:grid-cols-3">
        <Card title="Volume de Vendas (24h)" className="xl:col-span-2">
          <ChartFigure label="Faturamento de hoje, hora a hora">
            <AreaChart data={chartData} {...chartSize(300)}>
              <HorizontalLines />
              <XAxis dataKey="hour" interval="equidistantPreserveStart" {...AXIS} />
              <YAxis tickFormatter={formatTick} {...AXIS} />
              <ChartTooltip formatter={(revenue) => formatTick(Number(revenue))} />
              <FadingArea dataKey="totalRevenue" name="Faturamento" color="#8b5cf6" strokeWidth={3} />
            </AreaChart>
          </ChartFigure>
        </Card>
        <Card title="Canais de Venda">
          <Donut
            label="Pedidos de hoje por canal"
            innerRadius={50}
            outerRadius={65}
            gap={5}
            slices={Object.entries(ordersBySource).map(([source, value], position) => ({
              name: channelLabel(source),
              value,
              color: REPORT_SOURCE_COLORS[source] ?? chartColor(position),
            }))}
          />
        </Card>
      </div>
    </div>
  );
}
