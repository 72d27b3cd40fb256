import { TextInput } from '@renderer/ui';
import { useState } from 'react';

interface DayFieldProps {
  /** For screen readers; the place says the rest. */
  label: string;
  /** "2026-12-25" */
  value: string;
  onChange: (day: string) => void;
}

/** A day that always is one: an emptied field, or a year half typed, changes nothing. */
export function DayField({ label, value, onChange }: DayFieldProps) {
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <TextInput
      type="date"
      aria-label={label}
      title={label}
      value={typed ?? value}
      onChange={(day) => {
        setTyped(day);
        if (day >= '2000') onChange(day);
      }}
      onBlur={() => setTyped(null)}
      className="w-37"
    />
  );
}
