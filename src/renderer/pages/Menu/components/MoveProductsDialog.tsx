import { Button, Dialog, Field, Select } from '@renderer/ui';
import type { Category } from '@shared/types/records';
import { useState } from 'react';

interface MoveProductsDialogProps {
  count: number;
  categories: readonly Category[];
  currentId: number | undefined;
  /** Moves the products. The dialog is busy until this resolves, and the page closes it if the move succeeded. */
  onMove: (categoryId: number) => Promise<unknown>;
  onClose: () => void;
}

export function MoveProductsDialog({ count, categories, currentId, onMove, onClose }: MoveProductsDialogProps) {
  const [target, setTarget] = useState((categories.find(({ id }) => id !== currentId) ?? categories[0])?.id ?? null);
  const [busy, setBusy] = useState(false);

  async function move() {
    if (target === null) return;
    setBusy(true);
    await onMove(target);
    setBusy(false);
  }

  return (
    <Dialog
      title="Mudar Categoria"
      size="sm"
      onClose={onClose}
      onSubmit={move}
      busy={busy}
      footer={
        <>
          <Button onClick={onClose} disabled={busy}>
            Cancelar
          </Button>
          <Button variant="primary" type="submit" loading={busy} disabled={target === null}>
            Confirmar
          </Button>
        </>
      }
    >
      <p className="mb-4">
        Selecione a nova categoria para os <strong>{`${count} produtos selecionados`}</strong>.
      </p>
      <Field label="Nova Categoria">
        <Select
          options={categories.map(({ id, name }) => ({
            value: id,
            label: id === currentId ? `${name} (Atual)` : name,
          }))}
          value={target}
          onChange={setTarget}
        />
      </Field>
    </Dialog>
  );
}
