/*
 * Shows a form for one ingredient and saves it through IPC, either as a new product or as a change
 * to a stored one. The shown values are computed on each render from layers: default values, then
 * the stored product converted to the chosen unit, then the edits in `changes`. Inputs write only
 * to `changes`, so the stored data is never modified and the edits stay separate from it. Saving
 * checks the name and the category first, then creates or updates, and closes the dialog only if
 * that worked.
 */
import { RecordDialog } from '@renderer/components/shared/RecordDialog';
import { orToast, useIpc, useRequest } from '@renderer/lib';
import { Field, NumberInput, Select, TextInput, toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Category, Product } from '@shared/types/records';
import { roundQuantity, unitsIn } from '@shared/utils/stock';
import { useState } from 'react';

import { CostInput } from './CostInput';

/**
 * `value` is what gets saved as the stock unit and passed to `unitsIn`, while `label` is only
 * shown. A product whose stored unit no longer matches a value here still appears, through the
 * extra option in the unit field.
 */
const UNITS = [
  { value: 'kg', label: 'kg (Quilograma)' },
  { value: 'g', label: 'g (Grama)' },
  { value: 'L', label: 'L (Litro)' },
  { value: 'ml', label: 'ml (Mililitro)' },
  { value: 'un', label: 'un (Unidade)' },
  { value: 'pct', label: 'pct (Pacote)' },
  { value: 'cx', label: 'cx (Caixa)' },
];

/**
 * The fields that the form can edit. `changes` holds a part of them, so a new field also needs a
 * default in `start`, or the merged object below lacks it.
 */
type Ingredient = Pick<Product, 'name' | 'stockUnit' | 'costPrice' | 'stockQuantity' | 'minStockThreshold'> & {
  /** Missing if the restaurant has no categories yet. */
  categoryId?: number;
};

interface IngredientModalProps {
  /** The ingredient to edit. Missing for a new one. */
  ingredientId?: number;
  categories: Category[];
  onClose: () => void;
  /**
   * May return a promise: `save` waits for it, but only after the dialog was closed.
   */
  onSuccess: () => unknown;
}

/** Creates or edits an ingredient: a product that the kitchen uses, but that isn't sold itself. */
export function IngredientModal({ ingredientId, categories, onClose, onSuccess }: IngredientModalProps) {
  const { invoke } = useIpc();
  // A new ingredient has no id, so null takes the place of the arguments and `stored.data` stays
  // out of the merge below.
  const stored = useRequest(IpcChannel.MENU_GET_PRODUCT, ingredientId ? [ingredientId] : null);
  const [changes, setChanges] = useState<Partial<Ingredient>>({});
  // Set when staff try to save. The field also checks the current name, so the error goes away
  // with the first letter typed, without resetting this state.
  const [isNameMissing, setIsNameMissing] = useState(false);
  // Merges into the latest state instead of the rendered one, so two changes before the next
  // render are both kept.
  const change = (fields: Partial<Ingredient>) => setChanges((last) => ({ ...last, ...fields }));

  const start = { name: '', stockUnit: 'kg', costPrice: 0, stockQuantity: 0, minStockThreshold: 0 };
  // Later spreads win. With a stored product in kg and `changes` of { stockUnit: 'g' }, `inUnit`
  // supplies the numbers in grams and `changes` supplies the unit itself. The conversion starts
  // from the stored numbers each time, so switching from kg to g and back shows them again without
  // added rounding errors.
  const { name, categoryId, stockUnit, costPrice, stockQuantity, minStockThreshold }: Ingredient = {
    categoryId: categories[0]?.id,
    ...start,
    ...(stored.data && inUnit(stored.data, changes.stockUnit)),
    ...changes,
  };

  async function save() {
    // A name of only spaces counts as missing. The flag is set before the return, because the
    // field's error is the only message for this case.
    setIsNameMissing(!name.trim());
    if (!name.trim()) return;
    if (!categoryId) return toast.invalid('Selecione uma categoria.');
    // A falsy result means that saving failed, so the dialog stays open with the edits still in
    // it.
    if (!(await (stored.data ? update(stored.data) : create(categoryId)))) return;
    toast.success(`Insumo/ingrediente ${ingredientId ? 'atualizado' : 'cadastrado'} com sucesso!`);
    onClose();
    await onSuccess();
  }

  // Takes the category as a parameter because `categoryId` may be undefined here, and only `save`
  // has checked it. Unlike `update`, it sends every field, including untouched defaults such as
  // 'kg'.
  const create = (category: number) =>
    orToast(
      invoke(IpcChannel.MENU_CREATE_PRODUCT, {
        name,
        categoryId: category,
        stockUnit,
        costPrice,
        stockQuantity,
        minStockThreshold,
        price: 0,
        manageStock: true,
        productType: 'ingredient',
        available: true,
        needsPreparation: false,
      }),
      'Erro ao salvar insumo',
    );

  /** Sends only the changed fields, because sales and purchases may have changed the others meanwhile. */
  async function update({ id }: Product) {
    const request = invoke(IpcChannel.MENU_UPDATE_PRODUCT, { id, ...changes });
    const updated = await orToast(request, 'Erro ao salvar insumo');
    // Null means that the request itself went through but found no product. It gets its own
    // message here, and being falsy it also stops `save`.
    if (updated === null) toast.error('Erro ao salvar insumo: ele não existe mais.');
    return updated;
  }

  return (
    <RecordDialog
      title={ingredientId ? 'Editar Insumo / Ingrediente' : 'Cadastrar Novo Insumo'}
      needs={ingredientId ? [stored] : []}
      failure="Erro ao carregar dados do ingrediente."
      submitLabel="Salvar Insumo"
      savingLabel="Salvando..."
      onClose={onClose}
      onSubmit={save}
    >
      {() => (
        <div className="grid gap-4 sm:grid-cols-6">
          <Field
            label="Nome do Insumo / Ingrediente"
            required
            error={isNameMissing && !name.trim() ? 'Informe o nome' : undefined}
            className="sm:col-span-6"
          >
            <TextInput
              value={name}
              onChange={(text) => change({ name: text })}
              placeholder="Ex: Cebola Roxa, Farinha de Trigo Tipo 1"
            />
          </Field>
          <Field label="Categoria" required className="sm:col-span-3">
            <Select
              placeholder="Selecione..."
              options={categories.map((category) => ({ value: category.id, label: category.name }))}
              value={categoryId ?? null}
              onChange={(id) => change({ categoryId: id })}
            />
          </Field>
          <Field label="Unidade de Medida" className="sm:col-span-3">
            <Select
              // If the ingredient's stored unit isn't in `UNITS`, add it to the options, so that the field can show it.
              options={
                UNITS.some(({ value }) => value === stockUnit)
                  ? UNITS
                  : [...UNITS, { value: stockUnit, label: stockUnit }]
              }
              value={stockUnit}
              onChange={(unit) => change({ stockUnit: unit })}
            />
          </Field>
          <Field label="Preço de Custo (R$)" className="sm:col-span-2">
            <CostInput value={costPrice} onChange={(cost) => change({ costPrice: cost })} />
          </Field>
          <Field
            label="Estoque Inicial"
            hint={
              ingredientId
                ? 'Compras e vendas mudam este número. Para corrigir, use "Acerto" no Inventário.'
                : undefined
            }
            className="sm:col-span-2"
          >
            <NumberInput
              decimals={3}
              min={ingredientId ? undefined : 0}
              unit={stockUnit}
              value={stockQuantity}
              onChange={(quantity) => change({ stockQuantity: quantity })}
              disabled={Boolean(ingredientId)}
            />
          </Field>
          <Field label="Estoque Mínimo" className="sm:col-span-2">
            <NumberInput
              decimals={3}
              min={0}
              unit={stockUnit}
              value={minStockThreshold}
              onChange={(minimum) => change({ minStockThreshold: minimum })}
            />
          </Field>
        </div>
      )}
    </RecordDialog>
  );
}

/** Converts the cost and the quantities to another unit, such as from kg to g. */
function inUnit(product: Product, unit = product.stockUnit): Product {
  // If the units can't be converted, such as boxes to bottles, the factor is 1 and the numbers stay as they are.
  const factor = unitsIn(product.stockUnit, unit) ?? 1;
  // Costs are per unit, so they are divided where quantities are multiplied. From kg to g the
  // factor is 1000: a cost of 12 per kg becomes 0.012 per g, and 2.5 kg becomes 2500 g, so the
  // stock is still worth 30. The cost isn't rounded here, since small units need the extra
  // decimals. `stockUnit` keeps its old value in the result, and the caller's `changes` replace
  // it.
  return {
    ...product,
    costPrice: product.costPrice / factor,
    stockQuantity: roundQuantity(product.stockQuantity * factor),
    minStockThreshold: roundQuantity(product.minStockThreshold * factor),
  };
}
