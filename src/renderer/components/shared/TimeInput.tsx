import { parseTime } from '@renderer/lib/opening-hours';
import { TextInput } from '@renderer/ui';
import { useState } from 'react';

interface TimeInputProps {
  label: string;
  /** "18:30" */
  value: string;
  /** If the typed text is no time, `onChange` gets the text itself. So call `checkTimes` before saving. */
  onChange: (time: string) => void;
  /** The time that `onChange` gets when the field is emptied. */
  fallback: string;
}

/**
 * A field for a time of day, always in 24-hour format. The browser's own field would follow the computer's language.
 */
export function TimeInput({ label, value, onChange, fallback }: TimeInputProps) {
  const [draft, setDraft] = useState<string>();

  // `onChange` is called on every key, not only on blur: Enter may send the form while this field has the focus.
  function type(typed: string) {
    setDraft(typed);
    onChange(typed.trim() ? (parseTime(typed) ?? typed) : fallback);
  }

  return (
    <TextInput
      aria-label={label}
      inputMode="numeric"
      autoComplete="off"
      maxLength={5}
      value={draft ?? value}
      onChange={type}
      onFocus={({ currentTarget }) => currentTarget.select()}
      onBlur={() => setDraft(undefined)}
      className="w-18 [&_input]:px-1 [&_input]:text-center"
    />
  );
}
