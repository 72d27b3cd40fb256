import { ToggleRow } from '@renderer/components/shared/ToggleRow';
import { orReason, useIpc } from '@renderer/lib';
import { useChanges } from '@renderer/lib/useChanges';
import { Button, Dialog, Field, TextInput, toast, usePending } from '@renderer/ui';
import type { CashCategory } from '@shared/channels/cash';
import { IpcChannel } from '@shared/types/ipc.types';
import { useState } from 'react';

import { SideChoice } from './SideChoice';

interface UpsertCategoryModalProps {
  /** The category to edit. Undefined to create a new one. */
  initialData?: CashCategory;
  onClose: () => void;
  onSuccess: () => unknown;
}

const SIDES = [
  { value: 'revenue', label: 'Receita' },
  { value: 'expense', label: 'Despesa' },
] as const;

export function UpsertCategoryModal({ initialData, onClose, onSuccess }: UpsertCategoryModalProps) {
  const { invoke } = useIpc();
  const { values, changes, change } = useChanges<Pick<CashCategory, 'name' | 'type' | 'showInPos'>>({
    name: initialData?.name ?? '',
    type: initialData?.type ?? 'expense',
    showInPos: initialData?.showInPos ?? false,
  });
  const { name, type, showInPos } = values;
  const [isChecked, setIsChecked] = useState(false);
  const [saving, save] = usePending(send);

  async function send() {
    setIsChecked(true);
    if (!name.trim()) return;
    const request = invoke(
      IpcChannel.FINANCIAL_UPSERT_CATEGORY,
      initialData ? { ...changes, id: initialData.id } : values,
    );
    if (!(await orReason(request, 'Erro ao salvar'))) return;
    toast.success(initialData ? 'Categoria atualizada' : 'Categoria criada');
    onClose();
    await onSuccess();
  }

  return (
    <Dialog
      size="sm"
      title={initialData ? 'Editar Categoria' : 'Nova Categoria'}
      onClose={onClose}
      onSubmit={save}
      busy={saving}
      footer={
        <Button type="submit" variant="primary" size="lg" fullWidth disabled={saving}>
          {saving ? 'Salvando...' : 'Salvar Categoria'}
        </Button>
      }
    >
      <div className="space-y-4">
        <Field
          label="Nome da Categoria"
          required
          error={isChecked && !name.trim() ? 'Informe o nome da categoria' : undefined}
        >
          <TextInput value={name} onChange={(typed) => change({ name: typed })} />
        </Field>
        <SideChoice label="Tipo" sides={SIDES} value={type} onChange={(side) => change({ type: side })} />
        <ToggleRow
          label="Visível no PDV"
          sublabel="Exibir no módulo de caixa"
          checked={showInPos}
          onChange={(isShown) => change({ showInPos: isShown })}
        />
      </div>
    </Dialog>
  );
}
