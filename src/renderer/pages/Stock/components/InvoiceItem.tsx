/*
 * Shows one line of an invoice next to the controls that decide what happens to it. It keeps no
 * state: the decision comes in as a prop, is turned into a single value for the combobox, and each
 * choice goes back to the parent through `onDecide` as a partial change. If the line is to become
 * a new product, a second group of fields edits that product's data in the same way.
 */
import { cn } from '@renderer/lib';
import { Combobox, Field, type Option, Select, TextInput } from '@renderer/ui';
import type { MatchedNFeItem } from '@shared/channels/purchase';
import type { InventoryProduct } from '@shared/channels/stock';
import type { Category } from '@shared/types/records';
import { formatMoney } from '@shared/utils/money';
import { formatDecimal, unitsIn } from '@shared/utils/stock';

import { type Decision, isIgnored } from '../invoice-decisions';
import { formatUnitCost } from '../unit-cost';

/**
 * A number is the id of an existing product. 'heading' belongs to a disabled option that only
 * introduces the products below it.
 */
type Choice = number | 'ignore' | 'new' | 'heading';

/**
 * The order matters: the first label also serves as the combobox's placeholder, and the heading
 * must stay last because the products are appended right after it.
 */
const OPTIONS: Option<Choice>[] = [
  { value: 'ignore', label: 'Ignorar Entrada (Não Controla Estoque)' },
  { value: 'new', label: 'Cadastrar como Novo Produto / Insumo' },
  { value: 'heading', label: 'Vincular a Produto Existente', disabled: true },
];

/**
 * `as const` keeps the values as literal types, so the select passes on one of these three rather
 * than any string.
 */
const TYPES = [
  { value: 'ingredient', label: 'Raw Insumo' },
  { value: 'both', label: 'Vende e Compra (Both)' },
  { value: 'finished', label: 'Vende Apenas' },
] as const;

interface InvoiceItemProps {
  item: MatchedNFeItem;
  decision: Decision;
  products: readonly InventoryProduct[];
  categories: readonly Category[];
  /**
   * Receives only the fields that change, so the parent has to merge them into the decision.
   */
  onDecide: (change: Partial<Decision>) => void;
}

/** Shows a line of an invoice. Staff choose the product that it belongs to, create a new one, or ignore the line. */
export function InvoiceItem({ item, decision, products, categories, onDecide }: InvoiceItemProps) {
  const { productId, createNew } = decision;
  // Undefined if no product is linked, or if the linked one isn't in `products`. The unit warning
  // below is left out in both cases.
  const product = products.find(({ id }) => id === productId);

  const options: Option<Choice>[] = [
    ...OPTIONS,
    ...products.map(({ id, name, externalCode }) => ({ value: id, label: `${name} (Cod: ${externalCode || 'N/A'})` })),
  ];
  // `products` contains only products with stock control. If this line was matched to a product without stock control,
  // add that product to the options.
  if (item.productId !== null && !products.some(({ id }) => id === item.productId)) {
    options.push({ value: item.productId, label: `${item.productName} (sem controle de estoque)` });
  }

  // Sets both fields every time, so a linked product and `createNew` can't both remain. Choosing
  // product 12 gives { productId: 12, createNew: false }, 'new' gives { productId: null,
  // createNew: true }, and 'ignore' or an emptied field gives null and false.
  function choose(choice: Choice | null) {
    if (typeof choice === 'number') onDecide({ productId: choice, createNew: false });
    else onDecide({ productId: null, createNew: choice === 'new' });
  }

  // The tint tests `createNew` first, because a new product has no `productId` either. The unit
  // warning appears unless one invoice unit is exactly one stock unit, so it also covers units
  // that can't be converted. An invoice line without a unit counts as 'un'.
  return (
    <div
      className={cn(
        'tinted grid gap-x-6 gap-y-3 rounded-lg border p-4 lg:grid-cols-2',
        createNew ? 'tint-warning' : isIgnored(decision) ? 'tint-muted' : 'tint-success',
      )}
    >
      <div className="min-w-0">
        <p className="text-ink font-bold">{item.itemName}</p>
        <p className="text-sm">
          Código: {item.itemCode || 'N/A'} | EAN: {item.itemEan || 'SEM GTIN'} | NCM: {item.itemNcm || 'N/A'} |{' '}
          <strong className="whitespace-nowrap">Total Item: {formatMoney(item.totalCost)}</strong>
        </p>
        <p className="text-sm">
          Qtd XML: {formatDecimal(item.quantityOrdered)} {item.unit} × {formatUnitCost(item.unitCost)}
        </p>
        {product && unitsIn(item.unit || 'un', product.stockUnit) !== 1 && (
          <p className="mt-1 text-sm font-semibold">
            A nota está em {item.unit || 'un'}, e o estoque em {product.stockUnit}: converta a unidade ao receber o
            pedido.
          </p>
        )}
      </div>
      <div className="min-w-0 space-y-3">
        <Field label="Ação:">
          <Combobox<Choice>
            options={options}
            value={createNew ? 'new' : productId}
            // Only a placeholder, so that staff can empty the field and type a product's name.
            placeholder={OPTIONS[0]!.label}
            onChange={choose}
          />
        </Field>
        {createNew && (
          <NewProductFields
            data={decision.newProductData}
            categories={categories}
            onChange={(change) => onDecide({ newProductData: { ...decision.newProductData, ...change } })}
          />
        )}
      </div>
    </div>
  );
}

interface NewProductFieldsProps {
  data: Decision['newProductData'];
  categories: readonly Category[];
  /**
   * Gets one edited field at a time. The caller spreads it over the existing `newProductData`,
   * because a parent that merges only the top level would otherwise lose the other fields.
   */
  onChange: (change: Partial<Decision['newProductData']>) => void;
}

/**
 * Name, unit and type may be missing from the data, so each has a fallback for display: empty
 * text, or 'ingredient' for the type. A fallback is only shown, and nothing is passed to
 * `onChange` until staff edit the field.
 */
const NewProductFields = ({ data, categories, onChange }: NewProductFieldsProps) => (
  <div className="grid grid-cols-6 gap-3">
    <Field label="Nome Insumo" className="col-span-4">
      <TextInput value={data.name ?? ''} onChange={(name) => onChange({ name })} />
    </Field>
    <Field label="Unidade" className="col-span-2">
      <TextInput value={data.stockUnit ?? ''} onChange={(stockUnit) => onChange({ stockUnit })} />
    </Field>
    <Field label="Categoria" className="col-span-3">
      <Select
        options={categories.map(({ id, name }) => ({ value: id, label: name }))}
        value={data.categoryId}
        onChange={(categoryId) => onChange({ categoryId })}
      />
    </Field>
    <Field label="Tipo" className="col-span-3">
      <Select
        options={TYPES}
        value={data.productType ?? 'ingredient'}
        onChange={(productType) => onChange({ productType })}
      />
    </Field>
  </div>
);
