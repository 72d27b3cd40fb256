import type { LucideIcon } from 'lucide-react';

interface PressableIconProps {
  icon: LucideIcon;
  label: string;
  onPress: () => void;
  disabled?: boolean;
  /** Classes for the button's colours and position. */
  className?: string;
  spinning?: boolean;
}

/** A round button with only an icon, large enough to be hit in a hurry. */
export function PressableIcon({ icon: Icon, label, onPress, disabled, className = '', spinning }: PressableIconProps) {
  return (
    <button
      type="button"
      aria-label={label}
      disabled={disabled}
      onClick={onPress}
      className={`active:bg-raised flex size-13 shrink-0 items-center justify-center rounded-full disabled:opacity-45 ${className}`}
    >
      <Icon aria-hidden className={`size-6 ${spinning ? 'animate-spin' : ''}`} />
    </button>
  );
}
