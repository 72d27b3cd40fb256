import { cn } from '@renderer/lib/cn';
import { DEFAULT_DAY, type WeekHours } from '@renderer/lib/opening-hours';
import { Switch } from '@renderer/ui';
import { type DayHours, WEEKDAYS, type Weekday } from '@shared/types/opening-hours';

import { TimeInput } from './TimeInput';

const DAY_LABELS: Record<Weekday, string> = {
  seg: 'Segunda',
  ter: 'Terça',
  qua: 'Quarta',
  qui: 'Quinta',
  sex: 'Sexta',
  sab: 'Sábado',
  dom: 'Domingo',
};

interface OpeningHoursEditorProps {
  value: WeekHours;
  onChange: (week: WeekHours) => void;
}

export function OpeningHoursEditor({ value, onChange }: OpeningHoursEditorProps) {
  return (
    <ul className="divide-line border-line divide-y rounded-lg border">
      {WEEKDAYS.map((day) => (
        <DayRow
          key={day}
          label={DAY_LABELS[day]}
          hours={value[day]}
          onChange={(change) => onChange({ ...value, [day]: { ...value[day], ...change } })}
        />
      ))}
    </ul>
  );
}

interface DayRowProps {
  label: string;
  hours: DayHours;
  onChange: (change: Partial<DayHours>) => void;
}

function DayRow({ label, hours: { open, close, active }, onChange }: DayRowProps) {
  return (
    <li
      className={cn(
        'flex min-h-15 flex-wrap items-center gap-x-3 gap-y-1 px-3 py-1.5',
        !active && 'bg-sunken text-muted',
      )}
    >
      <Switch label={`${label}: aberto`} checked={active} onChange={(next) => onChange({ active: next })} />
      <span className="min-w-18 flex-1 font-semibold">{label}</span>
      {active ? (
        <span className="flex items-center gap-2">
          <TimeInput
            label={`${label}: abre às`}
            value={open}
            fallback={DEFAULT_DAY.open}
            onChange={(time) => onChange({ open: time })}
          />
          até
          <TimeInput
            label={`${label}: fecha às`}
            value={close}
            fallback={DEFAULT_DAY.close}
            onChange={(time) => onChange({ close: time })}
          />
        </span>
      ) : (
        <span className="font-medium">Fechado</span>
      )}
    </li>
  );
}
