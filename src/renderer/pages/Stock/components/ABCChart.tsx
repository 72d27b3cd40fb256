/*
 * Renders an ABC analysis of revenue: a card for each class, a Pareto chart and a table. All three
 * are built from the same `products` rows, whose classes and percentages arrive already
 * calculated. The chart takes a short extract with trimmed names, while the cards and the table
 * use all the rows. `CLASSES` gives the cards their texts, and gives both the cards and the badges
 * their colours.
 */
import {
  AXIS,
  ChartFigure,
  chartSize,
  ChartTooltip,
  formatTick,
  HorizontalLines,
} from '@renderer/components/Charts/frame';
import { cn } from '@renderer/lib';
import { Badge, Card, type Column, Table, TINTS, type Tone } from '@renderer/ui';
import type { AbcCurve, AbcCurveItem } from '@shared/channels/stock';
import { formatMoney, sumMoney } from '@shared/utils/money';
import { formatDecimal } from '@shared/utils/stock';
import { Bar, ComposedChart, Legend, Line, XAxis, YAxis } from 'recharts';

/**
 * The chart shows the first rows in the order in which they arrive. Nothing here sorts them, so
 * the bars fall and the line rises only if the data is already sorted by revenue.
 */
const CHARTED = 15;
const MOST_LETTERS = 15;
/**
 * The result is never longer than the limit: 12 letters and three dots make 15. "Refrigerante
 * Lata" has 17 letters and becomes "Refrigerante...", while a name of exactly 15 stays whole.
 */
const shorten = (name: string): string => (name.length > MOST_LETTERS ? `${name.slice(0, 12)}...` : name);

/**
 * The Record type demands an entry for each class, so a class added to the shared type won't
 * compile until it has one. `count` starts with a space because JSX drops the line break between
 * the number and this text.
 */
const CLASSES: Readonly<Record<AbcCurveItem['class'], { caption: string; count: string; tone: Tone }>> = {
  A: { caption: 'Itens Críticos (Alta Relevância)', count: ' itens (70% do faturamento)', tone: 'success' },
  B: { caption: 'Itens Intermediários', count: ' itens (20% do faturamento)', tone: 'warning' },
  C: { caption: 'Itens de Baixo Giro', count: ' itens (10% do faturamento)', tone: 'danger' },
};
/**
 * Sets the order of the cards. Unlike `CLASSES`, this list isn't checked for completeness, so a
 * new class must be added by hand.
 */
const CLASS_NAMES = ['A', 'B', 'C'] as const;

/**
 * `ClassBadge` is declared further down. That works because the cells are rendered only after the
 * whole module has run.
 */
const COLUMNS: Column<AbcCurveItem>[] = [
  {
    key: 'name',
    header: 'Insumo / Produto',
    cell: ({ name }) => <strong className="line-clamp-2 wrap-anywhere">{name}</strong>,
  },
  { key: 'quantity', header: 'Qtd Vendida', cell: ({ quantitySold }) => quantitySold, align: 'right' },
  { key: 'revenue', header: 'Receita Acumulada', cell: ({ revenue }) => formatMoney(revenue), align: 'right' },
  { key: 'share', header: '% Receita', cell: ({ percentage }) => `${formatDecimal(percentage, 1)}%`, align: 'right' },
  {
    key: 'cumulative',
    header: '% Acumulada',
    cell: ({ cumulativePercentage }) => `${formatDecimal(cumulativePercentage, 1)}%`,
    align: 'right',
  },
  { key: 'class', header: 'Classificação', cell: (item) => <ClassBadge name={item.class} />, align: 'center' },
];

const ClassBadge = ({ name }: { name: AbcCurveItem['class'] }) => (
  <Badge tone={CLASSES[name].tone}>CLASSE {name}</Badge>
);

/** Shows which products bring in most of the revenue, as a chart and as a table. */
export function ABCChart({ data: { products } }: { data: AbcCurve }) {
  // Without sales there is nothing to plot, so a message replaces the cards, the chart and the
  // table.
  if (products.length === 0) {
    return (
      <Card>
        <p className="text-muted py-8 text-center">
          Dados de vendas insuficientes no período para calcular a Curva ABC.
        </p>
      </Card>
    );
  }
  // `toFixed` rounds but returns a string, and `Number` turns it back into a value that the line
  // can be plotted with: 79.96 becomes "80.0" and then 80.
  const charted = products.slice(0, CHARTED).map(({ productId, name, revenue, cumulativePercentage }) => ({
    productId,
    name: shorten(name),
    revenue,
    cumulative: Number(cumulativePercentage.toFixed(1)),
  }));

  // The chart has two vertical axes, because reais and percentages need different scales. The bars
  // use the left one, and the line uses the right one, fixed at 0 to 100. Each series finds its
  // axis by `yAxisId`, so the ids must match.
  return (
    <div className="space-y-4">
      <div className="grid gap-3 md:grid-cols-3">
        {CLASS_NAMES.map((name) => {
          const { caption, count, tone } = CLASSES[name];
          // Looks through all products, not just the charted ones. It counts rows, so a renamed
          // product counts once for each of its names. A class without products still gets its
          // card, with a count of 0.
          const ofClass = products.filter((product) => product.class === name);
          return (
            <div key={name} className={cn('tinted rounded-lg border p-4', TINTS[tone])}>
              <p className="flex items-start justify-between gap-3 text-sm font-semibold">
                {caption}
                <Badge tone={tone} solid>
                  CLASSE {name}
                </Badge>
              </p>
              <p className="mt-1">
                <strong className="text-2xl">{ofClass.length}</strong>
                {count}
              </p>
              <p className="text-sm">Receita Gerada: {formatMoney(sumMoney(ofClass.map((item) => item.revenue)))}</p>
            </div>
          );
        })}
      </div>
      <Card title="Gráfico de Pareto (Curva ABC de Faturamento)">
        <ChartFigure label="Faturamento por produto e a parte acumulada">
          <ComposedChart data={charted} {...chartSize(340)} margin={{ top: 10, right: 10, bottom: 50, left: 10 }}>
            <HorizontalLines />
            <XAxis dataKey="name" angle={-30} textAnchor="end" interval={0} {...AXIS} />
            <YAxis
              yAxisId="revenue"
              tickFormatter={formatTick}
              width={80}
              {...AXIS}
              label={{
                value: 'Faturamento (R$)',
                angle: -90,
                position: 'insideLeft',
                style: { textAnchor: 'middle' },
                ...AXIS.tick,
              }}
            />
            <YAxis
              yAxisId="share"
              orientation="right"
              domain={[0, 100]}
              width={60}
              {...AXIS}
              label={{
                value: '% Acumulada',
                angle: 90,
                position: 'insideRight',
                style: { textAnchor: 'middle' },
                ...AXIS.tick,
              }}
            />
            <ChartTooltip />
            <Legend verticalAlign="top" height={32} formatter={(name) => <span className="text-ink">{name}</span>} />
            <Bar
              yAxisId="revenue"
              dataKey="revenue"
              name="Faturamento (R$)"
              fill="var(--color-amber)"
              radius={[4, 4, 0, 0]}
              maxBarSize={48}
              isAnimationActive={false}
            />
            <Line
              yAxisId="share"
              dataKey="cumulative"
              name="% Acumulado"
              type="monotone"
              stroke="var(--color-info)"
              strokeWidth={2}
              dot
              isAnimationActive={false}
            />
          </ComposedChart>
        </ChartFigure>
      </Card>
      <Table
        label="Curva ABC"
        columns={COLUMNS}
        rows={products}
        // A renamed product has one row for each of its names, so its id alone isn't a unique key.
        rowKey={({ productId, name }) => `${productId} ${name}`}
      />
    </div>
  );
}
