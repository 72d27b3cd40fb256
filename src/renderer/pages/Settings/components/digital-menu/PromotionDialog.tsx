import { RecordDialog } from '@renderer/components/shared/RecordDialog';
import { toast } from '@renderer/ui';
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

export function PromotionDialog({ problem, onCreate, children, ...dialog }: PromotionDialogProps) {
  return (
    <RecordDialog
      {...dialog}
      savingLabel="Salvando..."
      onSubmit={() => (problem ? toast.invalid(problem) : onCreate())}
    >
      {() => <div className="grid gap-5 sm:grid-cols-2">{children}</div>}
    </RecordDialog>
  );
}
