import { useConfirmStore } from '@renderer/stores/confirm-store';
import { Button, Dialog } from '@renderer/ui';
import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react';

const LOOKS = {
  primary: { icon: Info, tone: 'brand' },
  danger: { icon: CircleAlert, tone: 'danger' },
  warning: { icon: TriangleAlert, tone: 'warning' },
  success: { icon: CircleCheck, tone: 'success' },
} as const;

/** The confirmation dialog that all pages share. `confirm` of `useConfirmStore` opens it. */
export function ConfirmModal() {
  const { options, handleConfirm, handleCancel } = useConfirmStore();
  if (!options) return null;
  return (
    <Dialog
      {...LOOKS[options.variant]}
      size="sm"
      title={options.title}
      description={options.description}
      onClose={handleCancel}
      footer={
        <>
          <Button onClick={handleCancel}>{options.cancelText}</Button>
          <Button variant={options.variant} onClick={handleConfirm}>
            {options.confirmText}
          </Button>
        </>
      }
    />
  );
}
