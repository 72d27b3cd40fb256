import { RecordDialog } from '@renderer/components/shared/RecordDialog';
import { toast } from '@renderer/ui';
import type { ReactNode } from 'react';

interface PromotionDialogProps {
  title: string;
  submitLabel: string;
  /** Why the coupon or notice can't be created yet, as a message for the user. Undefined if it can. */
  problem: string | undefined;
  /** Saves the coupon or notice, and closes the dialog if that worked. */
  onCreate: () => Promise<void>;
  onClose: () => void;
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
