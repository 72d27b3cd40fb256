import { DateInput } from '@renderer/ui';
import { useState } from 'react';

interface DayFieldProps {
  /** The field's name for screen readers and the tooltip. There is no visible label. */
  label: string;
  /** "2026-12-25" */
  value: string;
  onChange: (day: string) => void;
}

/**
 * A date field that calls `onChange` only with complete dates. If the user leaves the field half-filled, it shows the
 * last complete date again.
 */
export function DayField({ label, value, onChange }: DayFieldProps) {
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <DateInput
      aria-label={label}
      title={label}
      value={typed ?? value}
      onChange={(day) => {
        setTyped(day);
        if (day >= '2000') onChange(day);
      }}
      onBlur={() => setTyped(null)}
      className="w-40"
    />
  );
}
