/*
 * Holds the product form's labels and units, and the plain functions around its values. A product,
 * or nothing for a new one, first becomes a complete set of form values. On saving, those opening
 * values are compared with the current ones to find what to send, and when validation fails, the
 * nested errors are searched for the first one to show.
 */
import type { ProductDetails } from '@shared/channels/menu';
import type { ProductFormValues } from '@shared/schemas/menu';
import { type Changes, changesOf } from '@shared/utils/changes';
import type { UseFormReturn } from 'react-hook-form';

export const PRODUCT_TYPE_LABELS = {
  finished: { long: 'Produto Final (Vendido no Cardápio)', short: 'Produto Final' },
  ingredient: { long: 'Insumo / Ingrediente (Ficha Técnica)', short: 'Insumo' },
  both: { long: 'Ambos (Vendido e Insumo)', short: 'Ambos' },
};

export const STOCK_UNITS = [
  { value: 'un', label: 'Unidade (un)' },
  { value: 'kg', label: 'Quilograma (kg)' },
  { value: 'g', label: 'Grama (g)' },
  { value: 'L', label: 'Litro (L)' },
  { value: 'ml', label: 'Mililitro (ml)' },
  { value: 'cx', label: 'Caixa (cx)' },
  { value: 'pct', label: 'Pacote (pct)' },
];

/**
 * Required, so each field has a value from the start and the comparison on saving never meets a
 * missing one.
 */
export type ProductFields = Required<ProductFormValues>;
export type ProductFormState = UseFormReturn<ProductFields>;
export type ProductControl = ProductFormState['control'];

/**
 * Returns only the fields that staff have changed. Saving all fields would undo what sales, purchases or other staff
 * have changed meanwhile.
 */
export function changesOfProduct(
  before: ProductFields,
  values: ProductFields,
  touched: { costPrice?: boolean },
): Changes<ProductFields> {
  // Takes the cost out of the changes even if it differs, for example 0 before and 4 after a
  // recipe calculation. It goes back in below only when it was typed.
  const { costPrice, ...changes } = changesOf(before, values);
  // The cost is only sent if staff have typed it. A cost that was calculated from the recipe is stored already.
  return touched.costPrice ? { ...changes, costPrice } : changes;
}

/**
 * Stored values such as 0, false or an empty text are kept, because ?? replaces just null and
 * undefined. The stock unit uses || instead, so an empty unit also becomes 'un'. The given
 * category applies when the product brings none.
 */
export function toFormValues(product: ProductDetails | undefined, categoryId: number): ProductFields {
  return {
    name: product?.name ?? '',
    description: product?.description ?? '',
    price: product?.price ?? 0,
    ifoodPrice: product?.ifoodPrice ?? null,
    ninefoodPrice: product?.ninefoodPrice ?? null,
    categoryId: product?.categoryId ?? categoryId,
    preparationTimeMin: product?.preparationTimeMin ?? 15,
    externalCode: product?.externalCode ?? '',
    imagePath: product?.imagePath ?? '',
    available: product?.available ?? true,
    needsPreparation: product?.needsPreparation ?? true,
    manageStock: product?.manageStock ?? false,
    stockQuantity: product?.stockQuantity ?? 0,
    productType: product?.productType ?? 'finished',
    stockUnit: product?.stockUnit || 'un',
    costPrice: product?.costPrice ?? 0,
    minStockThreshold: product?.minStockThreshold ?? 0,
    maxStockThreshold: product?.maxStockThreshold ?? 0,
    ncmCode: product?.ncmCode ?? '',
    eanBarcode: product?.eanBarcode ?? '',
    extraGroups: product?.extraGroups ?? [],
    extras: product?.extras ?? [],
  };
}

/**
 * Searches depth first, in the order of the object's keys, and returns undefined if no message is
 * found. List indexes become parts of the path, as in "extras.0.name".
 */
export function firstError(errors: object, path = ''): { path: string; message: string } | undefined {
  for (const [key, error] of Object.entries(errors)) {
    // Rows without errors are empty here. The 'ref' key is where react-hook-form keeps the input
    // element, which holds no errors and must not be searched.
    if (!error || typeof error !== 'object' || key === 'ref') continue;
    const place = path ? `${path}.${key}` : key;
    if ('message' in error && typeof error.message === 'string') return { path: place, message: error.message };
    const deeper = firstError(error, place);
    if (deeper) return deeper;
  }
  return undefined;
}
