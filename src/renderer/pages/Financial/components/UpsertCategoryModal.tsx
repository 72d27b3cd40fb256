import { ToggleRow } from '@renderer/components/shared/ToggleRow';
import { orReason, useIpc } from '@renderer/lib';
import { Button, Dialog, Field, TextInput, toast, usePending } from '@renderer/ui';
import type { CashCategory } from '@shared/channels/cash';
import { IpcChannel } from '@shared/types/ipc.types';
import { useState } from 'react';

import { SideChoice } from './SideChoice';

interface UpsertCategoryModalProps {
  /** None for a new one. */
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
  const [name, setName] = useState(initialData?.name ?? '');
  const [type, setType] = useState<CashCategory['type']>(initialData?.type ?? 'expense');
  const [showInPos, setShowInPos] = useState(initialData?.showInPos ?? false);
  const [isChecked, setIsChecked] = useState(false);
  const [saving, save] = usePending(send);

  async function send() {
    setIsChecked(true);
    if (!name.trim()) return;
    const request = invoke(IpcChannel.FINANCIAL_UPSERT_CATEGORY, { id: initialData?.id, name, type, showInPos });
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
          <TextInput value={name} onChange={setName} />
        </Field>
        <SideChoice label="Tipo" sides={SIDES} value={type} onChange={setType} />
        <ToggleRow
          label="Visível no PDV"
          sublabel="Exibir no módulo de caixa"
          checked={showInPos}
          onChange={setShowInPos}
        />
      </div>
    </Dialog>
  );
}
