import { Pie, PieChart } from 'recharts';

import { ChartFigure, ChartTooltip, chartSize } from './frame';

interface Slice {
  name: string;
  value: number;
  color: string;
}

interface DonutProps {
  label: string;
  slices: Slice[];
  /** Formats the values in the legend. By default, they are shown as plain numbers. */
  format?: (value: number) => string;
  innerRadius?: number;
  outerRadius?: number;
  /** The space between two slices, in degrees. */
  gap?: number;
}

/** A pale full ring, shown if all values are 0. */
const NOTHING = { value: 1, fill: 'var(--color-sunken)' };

/** A ring chart with a legend below it that shows each slice's name and value. */
export function Donut({ label, slices, format = String, innerRadius = 60, outerRadius = 80, gap = 0 }: DonutProps) {
  const isEmpty = slices.every(({ value }) => value === 0);
  return (
    <ChartFigure label={label}>
      <PieChart {...chartSize(outerRadius * 2 + 20)}>
        <Pie
          data={isEmpty ? [NOTHING] : slices.map(({ color, ...slice }) => ({ ...slice, fill: color }))}
          dataKey="value"
          innerRadius={innerRadius}
          outerRadius={outerRadius}
          paddingAngle={gap}
          stroke="none"
          isAnimationActive={false}
        />
        {!isEmpty && <ChartTooltip formatter={(value) => format(Number(value))} />}
      </PieChart>
      <ul className="mt-4 space-y-1">
        {slices.map(({ name, value, color }) => (
          <li key={name} className="flex items-center gap-2.5">
            <span aria-hidden className="size-3 shrink-0 rounded-full" style={{ background: color }} />
            <span className="min-w-0 flex-1 truncate">{name}</span>
            <span className="font-semibold">{format(value)}</span>
          </li>
        ))}
      </ul>
    </ChartFigure>
  );
}
