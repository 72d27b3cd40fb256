import { orToast, useIpc } from '@renderer/lib';
import { requestIds } from '@renderer/lib/request-ids';
import { Button, Card, Combobox, Field, MoneyInput, NumberInput, TextInput, toast, usePending } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { useState } from 'react';

import { useStockRequest } from '../useStockRequest';
import { supplierOption, useSuppliers } from '../useSuppliers';

/** The values of the form. Null means that staff haven't chosen or typed anything yet. */
export interface QuickEntryDraft {
  productId: number | null;
  quantity: number | null;
  unitCost: number;
  supplierId: number | null;
  reason: string;
}

export const EMPTY_ENTRY: QuickEntryDraft = {
  productId: null,
  quantity: null,
  unitCost: 0,
  supplierId: null,
  reason: '',
};

interface QuickEntryProps {
  draft: QuickEntryDraft;
  onChange: (draft: QuickEntryDraft) => void;
}

/**
 * The form for goods that came without a purchase order, such as tomatoes from the market. It adds them to the stock.
 */
export function QuickEntry({ draft, onChange }: QuickEntryProps) {
  const { invoke } = useIpc();
  const products = useStockRequest(IpcChannel.STOCK_GET_PRODUCTS, []).data ?? [];
  const suppliers = useSuppliers().data?.suppliers ?? [];
  const [requestIdOf, setRequestIdOf] = useState(requestIds);
  const [showsErrors, setShowsErrors] = useState(false);
  const [saving, save] = usePending(send);
  const { productId, quantity, unitCost, supplierId, reason } = draft;
  const change = (fields: Partial<QuickEntryDraft>) => onChange({ ...draft, ...fields });
  const unit = products.find(({ id }) => id === productId)?.stockUnit;

  async function send() {
    setShowsErrors(true);
    if (productId === null || !quantity || unitCost <= 0) {
      return toast.invalid('Por favor, preencha todos os campos obrigatórios.');
    }
    const item = {
      productId,
      quantity,
      unitCost,
      supplierId,
      type: 'adjustment_in',
      reason: reason.trim() || 'Entrada manual avulsa rápida',
      category: 'acerto',
    } as const;
    const request = invoke(IpcChannel.STOCK_BATCH_ADJUST, { items: [item], requestId: requestIdOf(draft) });
    if (!(await orToast(request, 'Erro ao salvar entrada'))) return;
    toast.success('Entrada avulsa concluída com sucesso!');
    setShowsErrors(false);
    // Without a new request id, a second entry with the same values would be ignored as a retry.
    setRequestIdOf(requestIds);
    onChange(EMPTY_ENTRY);
  }

  const errorOf = (isMissing: boolean, text: string) => (showsErrors && isMissing ? text : undefined);
  return (
    <Card
      title="Recebimento Manual Rápido"
      description="Use para dar entradas de insumos simples sem pedido de compra."
      className="mx-auto max-w-3xl"
    >
      <form
        noValidate
        className="grid gap-4 sm:grid-cols-2"
        onSubmit={(event) => {
          event.preventDefault();
          save();
        }}
      >
        <Field
          label="Insumo / Produto"
          required
          error={errorOf(productId === null, 'Escolha o que chegou')}
          className="sm:col-span-2"
        >
          <Combobox
            placeholder="Selecione o item..."
            options={products.map(({ id, name, stockUnit }) => ({ value: id, label: `${name} (${stockUnit})` }))}
            value={productId}
            onChange={(id) => change({ productId: id })}
          />
        </Field>
        <Field label="Quantidade Recebida" required error={errorOf(!quantity, 'Informe a quantidade')}>
          <NumberInput
            nullable
            decimals={3}
            min={0}
            unit={unit}
            value={quantity}
            onChange={(value) => change({ quantity: value })}
          />
        </Field>
        <Field label="Custo Unitário (R$)" required error={errorOf(unitCost <= 0, 'Informe o custo')}>
          <MoneyInput value={unitCost} onChange={(cost) => change({ unitCost: cost })} />
        </Field>
        <Field label="Fornecedor (Opcional)">
          <Combobox
            placeholder="Não especificado"
            options={suppliers.map(supplierOption)}
            value={supplierId}
            onChange={(id) => change({ supplierId: id })}
          />
        </Field>
        <Field label="Observação / Justificativa">
          <TextInput
            placeholder="Ex: Compra emergencial na feira"
            value={reason}
            onChange={(text) => change({ reason: text })}
          />
        </Field>
        <Button type="submit" variant="primary" size="lg" disabled={saving} className="sm:col-span-2">
          {saving ? 'Salvando...' : 'Dar Entrada e Atualizar Média'}
        </Button>
      </form>
    </Card>
  );
}
