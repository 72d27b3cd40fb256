import { parseTime } from '@renderer/lib/opening-hours';
import { TextInput } from '@renderer/ui';
import { useState } from 'react';

interface TimeInputProps {
  label: string;
  /** "18:30" */
  value: string;
  onChange: (time: string) => void;
  /** The time that `onChange` gets when the field is emptied. */
  fallback: string;
}

/**
 * A field for a time of day, always in 24-hour format. The browser's own field would follow the computer's language.
 */
export function TimeInput({ label, value, onChange, fallback }: TimeInputProps) {
  const [draft, setDraft] = useState<{ typed: string; before: string }>();

  // `onChange` is called on every key, not only on blur: Enter may send the form while this field has the focus.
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
