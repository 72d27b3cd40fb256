import { Switch } from '@renderer/ui';

interface ToggleRowProps {
  label: string;
  sublabel?: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
  disabled?: boolean;
  /** True if a press anywhere on the row changes the setting, not only a press on the switch. */
  wholeRow?: boolean;
}

export function ToggleRow({ label, sublabel, checked, onChange, disabled, wholeRow }: ToggleRowProps) {
  const Row = wholeRow ? 'label' : 'div';
  return (
    <Row className="border-line bg-surface flex min-h-16 items-center gap-4 rounded-lg border px-4 py-3">
      <div className="min-w-0 flex-1">
        <p className="font-semibold">{label}</p>
        {sublabel && <p className="text-muted text-sm">{sublabel}</p>}
      </div>
      <Switch label={label} checked={checked} onChange={onChange} disabled={disabled} />
    </Row>
  );
}
