/*
 * Renders the dialog that corrects the stock of one product by hand. Staff type the new total, not
 * the change; the difference to the stock on record is derived on each render and serves both the
 * display and the check in save(). A successful save closes the dialog first and then lets the
 * parent refresh.
 */
import { RecordDialog } from '@renderer/components/shared/RecordDialog';
import { cn, orToast, useIpc } from '@renderer/lib';
import { Field, NumberInput, Select, TextArea, toast } from '@renderer/ui';
import { STOCK_ADJUSTMENT_CATEGORIES } from '@shared/schemas/stock';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Product } from '@shared/types/records';
import { formatDecimal, roundQuantity } from '@shared/utils/stock';
import { useState } from 'react';

import { ADJUSTMENT_CATEGORY_LABELS, PRODUCT_TYPE_BADGES } from '../labels';

/**
 * The values come from the shared schema and the texts from the labels, so the select offers the
 * schema's categories in the schema's order.
 */
const CATEGORIES = STOCK_ADJUSTMENT_CATEGORIES.map((value) => ({ value, label: ADJUSTMENT_CATEGORY_LABELS[value] }));

interface StockAdjustModalProps {
  product: Product;
  onClose: () => void;
  /**
   * Runs after the dialog has closed. It may return a promise or nothing, since save() awaits
   * either.
   */
  onSuccess: () => unknown;
}

export function StockAdjustModal({ product, onClose, onSuccess }: StockAdjustModalProps) {
  const { invoke } = useIpc();
  const { id, name, stockQuantity, stockUnit, productType } = product;
  // Starts at the current stock, so an untouched form has a difference of 0. The prop is read only
  // for the first render; later changes of it do not reset the input.
  const [newQty, setNewQty] = useState(stockQuantity);
  const [category, setCategory] = useState<(typeof STOCK_ADJUSTMENT_CATEGORIES)[number]>('acerto');
  const [reason, setReason] = useState('');
  // Rounded because subtracting decimals leaves a tail: 0.3 - 0.1 gives 0.19999999999999998.
  // Without it, such a remainder could pass for a change. Going from 4 to 2.5 gives -1.5, shown in
  // red.
  const difference = roundQuantity(newQty - stockQuantity);

  async function save() {
    // With an equal quantity nothing is sent, even if staff picked another category or typed a
    // reason.
    if (difference === 0) {
      toast.info('Nenhuma alteração foi feita.');
      return onClose();
    }
    // Carries the new total, not the difference. A reason that is blank after trimming is replaced
    // by a standard text.
    const adjustment = { productId: id, newQty, category, reason: reason.trim() || 'Ajuste manual individual' };
    // A falsy result ends the save before onClose, so the dialog keeps what was typed for another
    // try.
    if (!(await orToast(invoke(IpcChannel.STOCK_MANUAL_ADJUST, adjustment), 'Erro ao ajustar estoque'))) return;
    toast.success('Estoque ajustado com sucesso!');
    onClose();
    await onSuccess();
  }

  return (
    <RecordDialog
      title="Ajustar Estoque Avulso"
      submitLabel="Salvar Ajuste"
      savingLabel="Salvando..."
      onClose={onClose}
      onSubmit={save}
    >
      {() => (
        <div className="space-y-4">
          <div>
            <p className="text-muted text-sm font-semibold">Produto</p>
            <p className="text-lg font-bold">{name}</p>
            <p className="text-muted">
              Unidade: {stockUnit} | Tipo: {PRODUCT_TYPE_BADGES[productType].label}
            </p>
          </div>
          <div className="grid grid-cols-2 gap-4">
            <dl className="flex flex-col gap-1.5">
              <dt className="text-sm font-semibold">Atual no Sistema</dt>
              <dd className="bg-sunken flex h-14 items-center rounded-md px-4 text-xl font-semibold">
                {formatDecimal(stockQuantity)} {stockUnit}
              </dd>
            </dl>
            <Field label="Nova Quantidade" required>
              <NumberInput size="lg" decimals={3} unit={stockUnit} value={newQty} onChange={setNewQty} />
            </Field>
          </div>
          <p className="flex items-baseline justify-between">
            Diferença:
            <strong
              className={cn('text-lg', difference > 0 ? 'text-success' : difference < 0 ? 'text-danger' : 'text-muted')}
            >
              {difference > 0 && '+'}
              {formatDecimal(difference, 3)} {stockUnit}
            </strong>
          </p>
          <Field label="Categoria de Ajuste">
            <Select options={CATEGORIES} value={category} onChange={setCategory} />
          </Field>
          <Field label="Motivo / Justificativa">
            <TextArea
              rows={3}
              placeholder="Descreva o motivo desta correção de estoque..."
              value={reason}
              onChange={setReason}
            />
          </Field>
        </div>
      )}
    </RecordDialog>
  );
}
