import { orReason, useIpc, useRequest } from '@renderer/lib';
import { today } from '@renderer/lib/periods';
import { requestIds } from '@renderer/lib/request-ids';
import { useChanges } from '@renderer/lib/useChanges';
import { Button, DateInput, Dialog, Field, MoneyInput, Select, TextInput, toast, usePending } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import type { FinancialRecord } from '@shared/types/records';
import { useRef, useState } from 'react';

import { SideChoice } from './SideChoice';

interface UpsertRecordModalProps {
  /** The record to edit. Undefined to create a new one. */
  initialData?: FinancialRecord;
  onClose: () => void;
  onSuccess: () => unknown;
}

const SIDES = [
  { value: 'receivable', label: 'Receber' },
  { value: 'payable', label: 'Pagar' },
] as const;
const CATEGORY_TYPES = { receivable: 'revenue', payable: 'expense' };

const STATUSES = [
  { value: 'pending', label: 'Pendente' },
  { value: 'paid', label: 'Efetivado' },
  { value: 'overdue', label: 'Vencido' },
  { value: 'cancelled', label: 'Cancelado' },
] as const;

/** The dialog to add or edit a bill to pay or an amount to receive. */
export function UpsertRecordModal({ initialData, onClose, onSuccess }: UpsertRecordModalProps) {
  const { invoke } = useIpc();
  const categories = useRequest(IpcChannel.FINANCIAL_GET_CATEGORIES, []).data?.categories ?? [];
  const { values, changes, change } = useChanges({
    type: initialData?.type ?? 'payable',
    description: initialData?.description ?? '',
    amount: initialData?.amount ?? null,
    dueDate: initialData?.dueDate.slice(0, 10) ?? today(),
    categoryId: initialData?.categoryId ?? null,
    status: initialData?.status ?? 'pending',
  });
  const [idOf] = useState(requestIds);
  const [isChecked, setIsChecked] = useState(false);
  const [saving, save] = usePending(send);
  const firstField = useRef<HTMLInputElement>(null);
  const { type, description, amount, dueDate, categoryId, status } = values;

  async function send() {
    setIsChecked(true);
    if (!description.trim() || amount === null || !dueDate) return;
    const request = initialData
      ? { ...changes, id: initialData.id, amount: changes.amount ?? undefined }
      : { ...values, amount, requestId: idOf(values) };
    if (!(await orReason(invoke(IpcChannel.FINANCIAL_UPSERT_RECORD, request), 'Erro ao salvar'))) return;
    toast.success(initialData ? 'Lançamento atualizado' : 'Novo lançamento criado');
    onClose();
    await onSuccess();
  }

  const errorOf = (isMissing: boolean, text: string) => (isChecked && isMissing ? text : undefined);
  return (
    <Dialog
      size="md"
      title={initialData ? 'Editar Lançamento' : 'Novo Lançamento'}
      onClose={onClose}
      onSubmit={save}
      busy={saving}
      initialFocus={firstField}
      footer={
        <Button type="submit" variant="primary" size="lg" fullWidth disabled={saving}>
          {saving ? 'Salvando...' : 'Salvar Lançamento'}
        </Button>
      }
    >
      <div className="space-y-4">
        <SideChoice
          label="Tipo do lançamento"
          sides={SIDES}
          value={type}
          // Clear the category if the type changes, because income and expenses have different categories.
          onChange={(side) => side !== type && change({ type: side, categoryId: null })}
        />
        <Field label="Descrição" required error={errorOf(!description.trim(), 'Informe a descrição')}>
          <TextInput
            ref={firstField}
            value={description}
            onChange={(text) => change({ description: text })}
            placeholder="Ex: Aluguel do Mês, Venda Direta..."
          />
        </Field>
        <div className="grid gap-4 sm:grid-cols-2">
          <Field label="Valor (R$)" required error={errorOf(amount === null, 'Informe o valor')}>
            <MoneyInput nullable value={amount} onChange={(reais) => change({ amount: reais })} />
          </Field>
          <Field label="Vencimento" required error={errorOf(!dueDate, 'Informe o vencimento')}>
            <DateInput value={dueDate} onChange={(day) => change({ dueDate: day })} />
          </Field>
          <Field label="Categoria">
            <Select
              value={categoryId}
              onChange={(id) => change({ categoryId: id })}
              options={[
                { value: null, label: 'Selecione...' },
                ...categories
                  .filter((category) => category.type === CATEGORY_TYPES[type])
                  .map(({ id, name }) => ({ value: id, label: name })),
              ]}
            />
          </Field>
          <Field label="Status">
            <Select
              value={status}
              onChange={(value) => change({ status: value })}
              // Offer "Pendente", "Efetivado" and the status that the record already has.
              options={STATUSES.filter(({ value }, index) => index < 2 || value === initialData?.status)}
            />
          </Field>
        </div>
      </div>
    </Dialog>
  );
}
