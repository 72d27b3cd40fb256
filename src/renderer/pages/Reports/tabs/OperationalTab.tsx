/*
 * Shows how well the operation runs: the average time of two order stages against their goals, the
 * reasons for cancellations, and the orders per channel. The component only turns the report into
 * rows, widths and colours for the charts and keeps no state. `Pace` draws each stage, and both
 * its text and its bar take their colour from one comparison with the goal.
 */
import {
  AXIS,
  ChartFigure,
  chartSize,
  ChartTooltip,
  formatTick,
  HorizontalLines,
  shorten,
} from '@renderer/components/Charts/frame';
import { cn } from '@renderer/lib';
import { Card } from '@renderer/ui';
import type { OperationalReport } from '@shared/channels/reports';
import { channelLabel } from '@shared/utils/channel-label';
import { CircleCheck } from 'lucide-react';
import { Bar, BarChart, XAxis, YAxis } from 'recharts';

import { REPORT_SOURCE_COLORS } from '../palettes';

/**
 * Light grey for a source that has no entry in `REPORT_SOURCE_COLORS`.
 */
const OTHER_SOURCE_COLOR = '#ddd';
/** The width in pixels for each bar, so that the reason for the cancellations fits below it. */
const REASON_WIDTH = 104;

/**
 * `cancellationRate` is already a percentage, so it is only rounded: 4.6 is shown as 5%. It
 * appears below the chart even when there are no reasons to draw.
 */
export function OperationalTab({ data }: { data: OperationalReport }) {
  const { avgTimeByStatus, cancellationRate, cancellationReasons, ordersBySource } = data;
  // A stage without an average counts as 0 minutes. The chart of reasons asks for 104 pixels per
  // bar, so 5 reasons need at least 520. Each label may fill 96 of them, which leaves a gap of 8
  // between neighbours, and `interval={0}` stops the axis from skipping labels that seem too
  // crowded. The spread of `AXIS` also sets `tick`, so the `tick` with the width must come after
  // it. In the chart of channels, the bars have no `fill` of their own, because Recharts takes it
  // from each row.
  return (
    <div className="space-y-5">
      <div className="grid gap-5 xl:grid-cols-2">
        <Card title="Eficiência Operacional (minutos)">
          <div className="space-y-6">
            <Pace label="Confirmação → Pronto" minutes={avgTimeByStatus.confirmed_to_ready ?? 0} goal={20} />
            <Pace label="Pronto → Entrega" minutes={avgTimeByStatus.ready_to_delivered ?? 0} goal={15} />
          </div>
        </Card>
        <Card title="Motivos de Cancelamento">
          {cancellationReasons.length > 0 ? (
            <ChartFigure label="Pedidos cancelados por motivo" leastWidth={cancellationReasons.length * REASON_WIDTH}>
              <BarChart data={cancellationReasons} {...chartSize(240)}>
                <XAxis
                  dataKey="reason"
                  interval={0}
                  height={60}
                  tickFormatter={(reason) => shorten(reason, 36)}
                  {...AXIS}
                  tick={{ ...AXIS.tick, width: REASON_WIDTH - 8 }}
                />
                <YAxis hide />
                <ChartTooltip />
                <Bar
                  dataKey="count"
                  name="Pedidos"
                  fill="#ef4444"
                  radius={4}
                  maxBarSize={72}
                  isAnimationActive={false}
                />
              </BarChart>
            </ChartFigure>
          ) : (
            <p className="text-muted flex flex-col items-center gap-2 py-10">
              <CircleCheck aria-hidden className="text-success/50 size-12" />
              Nenhum pedido cancelado no período
            </p>
          )}
          <p className="border-line mt-4 flex justify-between border-t pt-3">
            Taxa de Cancelamento Total
            <strong className="text-danger">{Math.round(cancellationRate)}%</strong>
          </p>
        </Card>
      </div>
      <Card title="Performance por Canal">
        <ChartFigure label="Pedidos por canal">
          <BarChart
            data={ordersBySource.map(({ source, count }) => ({
              name: channelLabel(source),
              count,
              fill: REPORT_SOURCE_COLORS[source] ?? OTHER_SOURCE_COLOR,
            }))}
            {...chartSize(280)}
          >
            <HorizontalLines />
            <XAxis dataKey="name" {...AXIS} />
            <YAxis allowDecimals={false} tickFormatter={formatTick} {...AXIS} />
            <ChartTooltip />
            <Bar dataKey="count" name="Pedidos" radius={4} maxBarSize={96} isAnimationActive={false} />
          </BarChart>
        </ChartFigure>
      </Card>
    </div>
  );
}

/** An average duration as a bar, compared with its goal. The bar is full at 60 minutes or more. */
function Pace({ label, minutes, goal }: { label: string; minutes: number; goal: number }) {
  // Meeting the goal exactly still counts as in time, so 20 minutes with a goal of 20 is green and
  // 21 is not. The bar measures against a full hour instead of the goal: 15 minutes fill 25% of
  // it, and 90 minutes would give 150%, which is capped at 100%.
  const isInTime = minutes <= goal;
  return (
    <div>
      <p className="flex justify-between gap-3">
        <span className="font-semibold">{label}</span>
        <strong className={isInTime ? 'text-success' : 'text-warning'}>{minutes} min</strong>
      </p>
      <span aria-hidden className="bg-ink/10 my-2 block h-2.5 overflow-hidden rounded-full">
        <span
          className={cn('block h-full rounded-full', isInTime ? 'bg-success' : 'bg-amber')}
          style={{ width: `${Math.min(100, (minutes / 60) * 100)}%` }}
        />
      </span>
      <p className="text-muted text-sm">Meta sugerida: {goal} min</p>
    </div>
  );
}
