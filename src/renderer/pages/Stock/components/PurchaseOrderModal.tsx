/*
 * Edits a purchase order as a draft: supplier, lines, extra costs and notes. As edits are made
 * they collect in `changes`, which is laid over the stored order and the empty defaults to give
 * the shown `purchase`, and the totals are computed from that on each render. Saving sends
 * `changes` rather than the merged order, together with the complete list of lines and, if amounts
 * may differ, new totals. The table of lines keeps no state and reports every edit as a complete
 * new list.
 */
import { RecordDialog } from '@renderer/components/shared/RecordDialog';
import { ProductSearch } from '@renderer/components/Stock/ProductSearch';
import { orToast, useIpc, useRequest } from '@renderer/lib';
import {
  Cell,
  Combobox,
  Field,
  HeadCell,
  IconButton,
  MoneyInput,
  NumberInput,
  TableFrame,
  TableHead,
  TableRow,
  TextArea,
  toast,
} from '@renderer/ui';
import type { InventoryProduct } from '@shared/channels/stock';
import type { NewPurchase } from '@shared/schemas/purchasing';
import { IpcChannel } from '@shared/types/ipc.types';
import { formatMoney, sumMoney } from '@shared/utils/money';
import { costOf, formatDecimal } from '@shared/utils/stock';
import { Trash2 } from 'lucide-react';
import { useState } from 'react';

import { isFound } from '../inventory-filters';
import { supplierOption, useSuppliers } from '../useSuppliers';
import { CostInput } from './CostInput';

/**
 * Taken from the schema of a new purchase, so the lines edited here always have the shape that is
 * sent.
 */
type Line = NewPurchase['items'][number];

interface Purchase {
  /**
   * Null until a supplier is chosen. `save` refuses to send an order in that state.
   */
  supplierId: number | null;
  discount: number;
  shippingCost: number;
  otherCosts: number;
  notes: string | null;
  items: Line[];
}

/**
 * The lowest layer of the shown order, which gives every field a value before anything is stored
 * or typed.
 */
const EMPTY: Purchase = { supplierId: null, discount: 0, shippingCost: 0, otherCosts: 0, notes: '', items: [] };

/**
 * Each `name` is at once a field of `Purchase`, the input's id and the target of its label. The
 * discount is entered as a positive amount and subtracted in `totalCost`.
 */
const EXTRA_COSTS = [
  { name: 'discount', label: 'Desconto Comercial:' },
  { name: 'shippingCost', label: 'Frete / Transporte:' },
  { name: 'otherCosts', label: 'Outras Despesas:' },
] as const;

interface PurchaseOrderModalProps {
  /** The draft to edit. Missing for a new order. */
  orderId?: number;
  onClose: () => void;
  onSuccess: () => unknown;
}

/** Creates or edits an order to a supplier. The stock only changes when the goods are received. */
export function PurchaseOrderModal({ orderId, onClose, onSuccess }: PurchaseOrderModalProps) {
  const { invoke } = useIpc();
  const suppliers = useSuppliers();
  // Loaded for the search box, which reads `products.data!`. The assertion depends on `products`
  // being listed in the dialog's `needs`.
  const products = useRequest(IpcChannel.STOCK_GET_PRODUCTS, []);
  const stored = useRequest(IpcChannel.PURCHASE_GET, orderId ? [orderId] : null);
  // Which keys exist here matters, not only their values: they decide whether Escape closes the
  // dialog and whether totals are sent. A key stays once it was set, even if staff type the old
  // value back.
  const [changes, setChanges] = useState<Partial<Purchase>>({});
  const [showsErrors, setShowsErrors] = useState(false);
  const change = (fields: Partial<Purchase>) => setChanges((last) => ({ ...last, ...fields }));

  // The stored order may carry more fields than `Purchase`, such as its supplier record and
  // `updatedAt`. They do no harm in the merge, because `save` builds its request from `changes`.
  const purchase: Purchase = { ...EMPTY, ...stored.data, ...changes };
  const { supplierId, discount, shippingCost, otherCosts, items } = purchase;
  // Adds up the same `costOf` results that the rows show. With 2 × 10.00 and 3 × 5.00 the subtotal
  // is 35.00.
  const subtotal = sumMoney(items.map(({ quantityOrdered, unitCost }) => costOf(quantityOrdered, unitCost)));
  // Continuing with a subtotal of 35.00, shipping of 10.00, other costs of 5.00 and a discount of
  // 8.00 give 42.00.
  const totalCost = sumMoney([subtotal, shippingCost, otherCosts, -discount]);

  function add({ id, name, externalCode, eanBarcode, stockUnit, costPrice }: InventoryProduct) {
    // A product may be added only once. New rows also rely on this, because their React key is
    // built from the product id.
    if (items.some(({ productId }) => productId === id)) {
      return toast.info('Item já adicionado. Apenas aumente a quantidade.');
    }
    // The new line has no `id`, which marks it as not stored yet. The cost starts as the product's
    // current cost price, and editing it later changes only this line.
    const line = {
      productId: id,
      itemName: name,
      itemCode: externalCode,
      itemEan: eanBarcode,
      quantityOrdered: 1,
      unit: stockUnit,
      unitCost: costPrice,
    };
    // Stores the whole list, so after the first edit `changes.items` replaces the stored lines
    // completely instead of being merged with them.
    change({ items: [...items, line] });
  }

  async function save() {
    // Comes before the checks, so that missing quantities are marked in the table even if one of
    // the checks stops the save.
    setShowsErrors(true);
    if (supplierId === null) return toast.invalid('Selecione um fornecedor.');
    if (items.length === 0) return toast.invalid('Adicione pelo menos um item.');
    // No toast is needed here, since `Lines` now marks each row whose quantity is zero or less.
    if (items.some(({ quantityOrdered }) => quantityOrdered <= 0)) return;
    // Don't send the calculated totals if only the supplier or the notes were changed, because the stored totals may
    // include an invoice's taxes.
    const areAmountsSame = orderId && Object.keys(changes).every((name) => name === 'supplierId' || name === 'notes');
    // Changing only the notes gives {}, while changing the discount sends both totals. Saving a
    // draft without any edits also gives {}, because `every` is true for an empty list. A new
    // order has no `orderId`, so its totals are always sent.
    const totals = areAmountsSame ? {} : { subtotal, totalCost };
    // The lines are sent even if they weren't edited. `items` comes after `changes`, so the
    // trimmed lines replace the ones held there.
    const data = { ...changes, ...totals, items: items.map(toLine) };
    // An update also carries the `updatedAt` that the order had when it was loaded, not the
    // current time.
    const request = orderId
      ? invoke(IpcChannel.PURCHASE_UPDATE, { id: orderId, data: { ...data, updatedAt: stored.data?.updatedAt } })
      : invoke(IpcChannel.PURCHASE_CREATE, data);
    // On failure the dialog stays open and keeps the edits in `changes`.
    if (!(await orToast(request, 'Erro ao salvar pedido'))) return;
    toast.success(`Pedido de compra ${orderId ? 'atualizado' : 'criado'} com sucesso!`);
    // Closes first and only then waits for the caller's `onSuccess`, so a slow reload doesn't hold
    // the dialog open.
    onClose();
    await onSuccess();
  }

  /** The suppliers to choose from: all active ones, and the order's current supplier even if it was deactivated. */
  function offeredSuppliers() {
    const active = suppliers.data?.suppliers ?? [];
    // The supplier of the stored order, not the one selected now, so staff can pick another and
    // still go back to it.
    const own = stored.data?.supplier;
    // If the stored order belongs to supplier 7 and the active ones are 2 and 5, the options are
    // 7, 2, 5. If 7 is active, the list is used unchanged, so it doesn't appear twice.
    return (own && !active.some(({ id }) => id === own.id) ? [own, ...active] : active).map(supplierOption);
  }

  // Escape closes the dialog only while nothing was edited, so that a stray key press can't
  // discard a half-written order.
  return (
    <RecordDialog
      size="xl"
      title={orderId ? 'Editar Rascunho de Compra' : 'Criar Pedido de Compra'}
      needs={[suppliers, products, ...(orderId ? [stored] : [])]}
      submitLabel={orderId ? 'Atualizar Pedido' : 'Criar como Rascunho'}
      savingLabel="Salvando..."
      onClose={onClose}
      closeOnEscape={Object.keys(changes).length === 0}
      onSubmit={save}
    >
      {() => (
        <div className="grid gap-6 lg:grid-cols-[1fr_20rem]">
          <div className="min-w-0 space-y-5">
            <Field label="Fornecedor" required>
              <Combobox
                placeholder="Selecione um fornecedor..."
                options={offeredSuppliers()}
                value={supplierId}
                onChange={(id) => change({ supplierId: id })}
              />
            </Field>
            <ProductSearch
              label="Adicionar Insumo / Produto"
              placeholder="Pesquise por nome ou código para adicionar..."
              products={products.data!}
              isFound={isFound}
              details={({ externalCode, stockQuantity, stockUnit }) => (
                <>
                  <span>Cod: {externalCode || 'N/A'}</span>
                  <span>
                    Estoque: {formatDecimal(stockQuantity)} {stockUnit}
                  </span>
                </>
              )}
              onChoose={add}
            />
            <Lines lines={items} showsErrors={showsErrors} onChange={(next) => change({ items: next })} />
          </div>
          <div className="space-y-5">
            <section className="bg-sunken rounded-lg p-4">
              <h3 className="mb-3 font-bold">Resumo Financeiro</h3>
              <p className="flex justify-between">
                Subtotal dos Itens: <strong>{formatMoney(subtotal)}</strong>
              </p>
              {EXTRA_COSTS.map(({ name, label }) => (
                <div key={name} className="mt-3 flex items-center justify-between gap-3">
                  <label htmlFor={name} className="text-sm">
                    {label}
                  </label>
                  <MoneyInput
                    id={name}
                    value={purchase[name]}
                    onChange={(reais) => change({ [name]: reais })}
                    className="w-32"
                  />
                </div>
              ))}
              <p className="border-line-strong mt-4 flex justify-between border-t pt-3 font-bold whitespace-nowrap">
                TOTAL ESTIMADO: <span>{formatMoney(totalCost)}</span>
              </p>
            </section>
            <Field label="Notas / Instruções de Compra">
              <TextArea
                rows={4}
                placeholder="Instruções para o fornecedor ou anotações internas..."
                value={purchase.notes ?? ''}
                onChange={(notes) => change({ notes })}
              />
            </Field>
          </div>
        </div>
      )}
    </RecordDialog>
  );
}

/**
 * Copies only the listed fields, so that anything else a stored line carries isn't sent back. A
 * new field of `Line` has to be added here as well, or it is dropped when saving. `id` stays
 * undefined for lines added in this dialog.
 */
const toLine = ({ id, productId, itemName, itemCode, itemEan, quantityOrdered, unit, unitCost }: Line): Line => ({
  id,
  productId,
  itemName,
  itemCode,
  itemEan,
  quantityOrdered,
  unit,
  unitCost,
});

interface LinesProps {
  lines: Line[];
  /** True once staff have tried to save: only then missing quantities are marked. */
  showsErrors: boolean;
  /**
   * Receives the complete new list, never a single line, because the parent stores it as `items`
   * in one piece.
   */
  onChange: (lines: Line[]) => void;
}

function Lines({ lines, showsErrors, onChange }: LinesProps) {
  // Finds the line by its position, because new lines have no id yet. It builds a new array and a
  // new object for the edited line, and leaves the other lines as they are.
  const edit = (position: number, fields: Partial<Line>) =>
    onChange(lines.map((line, index) => (index === position ? { ...line, ...fields } : line)));
  // Rows are keyed by the stored id or, for new lines, by 'new' and the product id. With the
  // position as key, removing a row would hand its input state to the row below. Removing filters
  // by position, which works for stored and new lines alike.
  return (
    <section>
      <h3 className="mb-2 font-bold">Itens do Pedido</h3>
      {lines.length === 0 ? (
        <p className="text-muted border-line rounded-lg border border-dashed px-4 py-8 text-center">
          Adicione itens pesquisando acima para montar seu pedido.
        </p>
      ) : (
        <TableFrame label="Itens do Pedido" className="[&_td]:px-2 [&_th]:px-2">
          <TableHead>
            <HeadCell className="w-full">Insumo</HeadCell>
            <HeadCell>Unidade</HeadCell>
            <HeadCell>Quantidade</HeadCell>
            <HeadCell>Custo Unitário</HeadCell>
            <HeadCell align="right">Custo Total</HeadCell>
            <HeadCell>Remover</HeadCell>
          </TableHead>
          <tbody>
            {lines.map(({ id, productId, itemName, unit, quantityOrdered, unitCost }, position) => (
              <TableRow key={id ?? `new ${productId}`}>
                <Cell className="font-semibold">{itemName}</Cell>
                <Cell>{unit}</Cell>
                <Cell>
                  <Field
                    label={`Quantidade de ${itemName}`}
                    hideLabel
                    error={showsErrors && quantityOrdered <= 0 ? 'Informe' : undefined}
                    className="w-24"
                  >
                    <NumberInput
                      decimals={4}
                      unit={unit ?? undefined}
                      hideUnit
                      min={0}
                      value={quantityOrdered}
                      onChange={(quantity) => edit(position, { quantityOrdered: quantity })}
                    />
                  </Field>
                </Cell>
                <Cell className="min-w-36">
                  <CostInput
                    aria-label={`Custo unitário de ${itemName}`}
                    value={unitCost}
                    onChange={(cost) => edit(position, { unitCost: cost })}
                  />
                </Cell>
                <Cell align="right" className="font-semibold">
                  {formatMoney(costOf(quantityOrdered, unitCost))}
                </Cell>
                <Cell align="center">
                  <IconButton
                    icon={Trash2}
                    label={`Remover ${itemName}`}
                    variant="danger"
                    onClick={() => onChange(lines.filter((_line, index) => index !== position))}
                  />
                </Cell>
              </TableRow>
            ))}
          </tbody>
        </TableFrame>
      )}
    </section>
  );
}
