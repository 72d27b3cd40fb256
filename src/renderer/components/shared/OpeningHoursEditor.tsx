import { cn } from '@renderer/lib/cn';
import { DEFAULT_DAY, type WeekHours } from '@renderer/lib/opening-hours';
import { Switch, TextInput } from '@renderer/ui';
import { type DayHours, WEEKDAYS, type Weekday } from '@shared/types/opening-hours';
import { useState } from 'react';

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
  /** All seven days, as `readWeek` returns them. */
  value: WeekHours;
  onChange: (week: WeekHours) => void;
}

/** One row for each day: open or closed, and from when until when. */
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
    <li className={cn('flex min-h-15 items-center gap-3 px-3 py-1.5', !active && 'bg-sunken text-muted')}>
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

interface TimeInputProps {
  label: string;
  value: string;
  /** What an emptied field stands for. */
  fallback: string;
  onChange: (time: string) => void;
}

/** The field is empty for a moment whenever a time is typed anew: only left that way does it show the default again. */
function TimeInput({ label, value, fallback, onChange }: TimeInputProps) {
  const [emptied, setEmptied] = useState(false);

  function type(time: string) {
    setEmptied(time === '');
    onChange(time || fallback);
  }

  return (
    <TextInput
      type="time"
      aria-label={label}
      value={emptied ? '' : value}
      onChange={type}
      onBlur={() => setEmptied(false)}
      className="w-28"
    />
  );
}
