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
  /** For the numbers beside the names; plain unless it is given. */
  format?: (value: number) => string;
  innerRadius?: number;
  outerRadius?: number;
  /** Degrees between two slices. */
  gap?: number;
}

/** Without anything to share out, the ring is there and pale. */
const NOTHING = { value: 1, fill: 'var(--color-sunken)' };

/** A ring, and under it every slice's name with its number: nobody has to guess at angles. */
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
