/*
 * Shows the products sold in the period twice, as a bar chart of revenue and as a table with
 * quantity, revenue and share. Both read the same array in the same order, and nothing is sorted
 * here, so the ranking is the order in which the data arrives. The chart grows with the number of
 * products, and an empty list replaces the whole tab with a notice.
 */
import { AXIS, ChartFigure, chartSize, ChartTooltip, shorten } from '@renderer/components/Charts/frame';
import { formatCurrency, formatQuantity } from '@renderer/lib';
import { Card, type Column, Table } from '@renderer/ui';
import type { ProductSales } from '@shared/channels/reports';
import { UtensilsCrossed } from 'lucide-react';
import { Bar, BarChart, XAxis, YAxis } from 'recharts';

import { chartColor } from '../palettes';
import { NothingToReport, Share } from './shared';

/**
 * These columns depend on no props, so one array serves all renders.
 */
const COLUMNS: Column<ProductSales>[] = [
  {
    key: 'product',
    header: 'Produto',
    cell: ({ productName }) => <strong className="line-clamp-2 wrap-anywhere">{productName}</strong>,
  },
  { key: 'quantity', header: 'Quantidade', cell: ({ quantity }) => formatQuantity(quantity), align: 'right' },
  { key: 'revenue', header: 'Receita', cell: ({ revenue }) => formatCurrency(revenue), align: 'right' },
  {
    key: 'share',
    header: '% do Total',
    // `percentage` runs from 0 to 100, not from 0 to 1. The text has a fixed width, so that the
    // bars of all rows line up whether the number has one digit or three.
    cell: ({ percentage }) => (
      <>
        <Share percent={percentage} />
        <span className="inline-block w-12">{Math.round(percentage)}%</span>
      </>
    ),
    align: 'right',
  },
];

/**
 * The height in pixels that each product gets in the chart. With 10 products, the chart is 10 * 34
 * + 10 = 350 high.
 */
const BAR_HEIGHT = 34;

/** The best-selling products, by revenue. */
export function ProductsTab({ data }: { data: ProductSales[] }) {
  if (data.length === 0) return <NothingToReport icon={UtensilsCrossed} text="Nenhum produto vendido neste período." />;
  // With the vertical layout the bars lie flat, so the names stand on the Y axis. They are
  // shortened to fit its 170 pixels, and `interval={0}` keeps a name beside each bar. The table
  // uses the product name as its row key, so a name may occur only once in `data`.
  return (
    <div className="grid items-start gap-5 xl:grid-cols-2">
      <Card title="Ranking de Mercadorias">
        <ChartFigure label="Receita por produto">
          <BarChart data={data} layout="vertical" {...chartSize(data.length * BAR_HEIGHT + 10)}>
            <XAxis type="number" hide />
            <YAxis
              type="category"
              dataKey="productName"
              width={170}
              tickFormatter={(name) => shorten(name, 22)}
              interval={0}
              {...AXIS}
            />
            <ChartTooltip formatter={(revenue) => formatCurrency(Number(revenue))} />
            <Bar dataKey="revenue" name="Receita" fill={chartColor(0)} radius={4} isAnimationActive={false} />
          </BarChart>
        </ChartFigure>
      </Card>
      <Table label="Produtos" columns={COLUMNS} rows={data} rowKey={({ productName }) => productName} />
    </div>
  );
}
