import { parseTime } from '@renderer/lib/opening-hours';
import { TextInput } from '@renderer/ui';
import { useState } from 'react';

interface TimeInputProps {
  label: string;
  /** "18:30" */
  value: string;
  onChange: (time: string) => void;
  /** What an emptied field stands for. */
  fallback: string;
}

/**
 * A time of day, typed without its colon: "1830", "930" or just "9". The browser's own field shows "06:30 PM" wherever
 * the computer speaks English.
 */
export function TimeInput({ label, value, onChange, fallback }: TimeInputProps) {
  const [draft, setDraft] = useState<{ typed: string; before: string }>();

  // Every key counts, so that a form sent by Enter has the time that is seen.
  function type(typed: string) {
    const before = draft?.before ?? value;
    setDraft({ typed, before });
    onChange(typed.trim() ? (parseTime(typed) ?? before) : fallback);
  }

  return (
    <TextInput
      aria-label={label}
      inputMode="numeric"
      autoComplete="off"
      maxLength={5}
      value={draft?.typed ?? value}
      onChange={type}
      onFocus={({ currentTarget }) => currentTarget.select()}
      onBlur={() => setDraft(undefined)}
      className="w-18 [&_input]:px-1 [&_input]:text-center"
    />
  );
}
