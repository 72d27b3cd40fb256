import { cn } from '@renderer/lib/cn';
import { type ReactNode, useId } from 'react';
import { Area, type AreaProps, CartesianGrid, Tooltip, type TooltipProps } from 'recharts';

// All charts set `isAnimationActive` to false, because a bar that is still growing shows a wrong value.

const TEXT = { fill: 'var(--color-muted)', fontSize: 13 };

/** Props for an `XAxis` or `YAxis` that shows only its labels, without lines. */
export const AXIS = { axisLine: false, tickLine: false, tick: TEXT } as const;

const number = new Intl.NumberFormat('pt-BR');
/** Formats a number for an axis, with a point after the thousands: "14.000". */
export const formatTick = (value: number): string => number.format(value);

/** Shortens a long name for an axis. The chart's tooltip shows the full name. */
export const shorten = (name: string, mostLetters: number): string =>
  name.length > mostLetters ? `${name.slice(0, mostLetters - 1)}…` : name;

export const chartSize = (height: number) => ({ responsive: true, style: { width: '100%', height } }) as const;

interface ChartFigureProps {
  label: string;
  /** The minimum width in pixels. If the container is narrower, the chart can be scrolled. */
  leastWidth?: number;
  children: ReactNode;
}

export const ChartFigure = ({ label, leastWidth, children }: ChartFigureProps) => (
  <figure aria-label={label} className={cn('min-w-0', leastWidth && 'overflow-x-auto')}>
    <div style={{ minWidth: leastWidth }}>{children}</div>
  </figure>
);

export const HorizontalLines = () => (
  <CartesianGrid vertical={false} strokeDasharray="4 4" stroke="var(--color-line)" />
);

export const ChartTooltip = (props: TooltipProps) => (
  <Tooltip
    isAnimationActive={false}
    cursor={{ fill: 'var(--color-sunken)', stroke: 'var(--color-line-strong)' }}
    contentStyle={{
      background: 'var(--color-surface)',
      border: '1px solid var(--color-line)',
      borderRadius: 'var(--radius-md)',
      boxShadow: 'var(--shadow-md)',
    }}
    labelStyle={{ fontWeight: 700 }}
    itemStyle={{ color: 'var(--color-ink)', padding: 0 }}
    {...props}
  />
);

type FadingAreaProps<Row> = Pick<AreaProps<Row, number>, 'dataKey' | 'name' | 'strokeWidth' | 'stackId'> & {
  color: string;
};

/** A smooth line with a coloured area below it that fades out downwards. */
export function FadingArea<Row>({ color, ...area }: FadingAreaProps<Row>) {
  const id = useId();
  return (
    <>
      <defs>
        <linearGradient id={id} x1="0" y1="0" x2="0" y2="1">
          <stop offset="0%" stopColor={color} stopOpacity={0.3} />
          <stop offset="100%" stopColor={color} stopOpacity={0} />
        </linearGradient>
      </defs>
      <Area {...area} type="monotone" stroke={color} fill={`url(#${id})`} isAnimationActive={false} />
    </>
  );
}
