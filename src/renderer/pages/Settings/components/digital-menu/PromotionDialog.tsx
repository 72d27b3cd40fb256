import { Button, Dialog, toast, usePending } from '@renderer/ui';
import type { ReactNode } from 'react';

interface PromotionDialogProps {
  title: string;
  submitLabel: string;
  /** What keeps it from being made. */
  problem: string | undefined;
  /** Closes the dialog once it is kept. */
  onCreate: () => Promise<void>;
  onClose: () => void;
  /** The fields, two beside each other. */
  children: ReactNode;
}

export function PromotionDialog({ title, submitLabel, problem, onCreate, onClose, children }: PromotionDialogProps) {
  const [saving, save] = usePending(() => (problem ? void toast.error(problem) : onCreate()));
  return (
    <Dialog
      title={title}
      onClose={onClose}
      onSubmit={save}
      busy={saving}
      footer={
        <>
          <Button onClick={onClose} disabled={saving}>
            Cancelar
          </Button>
          <Button type="submit" variant="primary" disabled={saving}>
            {saving ? 'Salvando...' : submitLabel}
          </Button>
        </>
      }
    >
      <div className="grid gap-5 sm:grid-cols-2">{children}</div>
    </Dialog>
  );
}
