import { z } from 'zod';

import { STOCK_ALERT_STATUSES, STOCK_MOVEMENT_TYPES } from '../types/values';
import { count, number, recordId, text, time } from './fields';

/**
 * The greatest quantity that is accepted. It is far above any real stock, and low enough to add quantities up without
 * rounding errors.
 */
const MOST_UNITS = 1_000_000_000;

export const quantity = (field: string, least = -MOST_UNITS) =>
  number(field).min(least, `${field}: valor inválido`).max(MOST_UNITS, `${field}: valor inválido`);

/** The cost of one unit, in reais. It isn't rounded to the cent: a gram of flour costs less than a cent. */
export const unitCost = quantity('Custo unitário', 0);

export const STOCK_ADJUSTMENT_CATEGORIES = ['acerto', 'perda', 'consumo', 'avaria', 'doacao'] as const;

const origin = {
  category: z.enum(STOCK_ADJUSTMENT_CATEGORIES, 'Motivo do ajuste desconhecido').optional(),
  reason: text('Motivo').optional(),
};
export const stockUser = text('Usuário').optional();

/** An id that the screen gives to each new request. A retry sends the same id, so that the stock changes only once. */
export const requestId = text('Código do envio').optional();

export const manualStockAdjustment = z.object({
  productId: recordId,
  /** The new quantity in stock, not the difference to the old one. */
  newQty: quantity('Nova quantidade'),
  ...origin,
  user: stockUser,
});

const stockAdjustment = z.object({
  productId: recordId,
  /** The change of the stock: positive if goods arrive, negative if they leave. */
  quantity: quantity('Quantidade'),
  type: z.enum(STOCK_MOVEMENT_TYPES, 'Tipo de movimentação desconhecido'),
  /**
   * What one unit of the arriving goods has cost, in reais. It changes the product's average cost and the supplier's
   * price.
   */
  unitCost: unitCost.optional(),
  supplierId: recordId.nullish(),
  ...origin,
});

export const stockBatch = z.object({ items: z.array(stockAdjustment), requestId });

export const recipeItem = z.object({
  /** The id of a stored recipe line. Missing for a new line. */
  id: recordId.optional(),
  ingredientId: recordId,
  /** How much of the ingredient is needed for one unit of the product. */
  quantity: quantity('Quantidade do ingrediente', 0),
  unit: text('Unidade').optional(),
  notes: text('Observações').nullish(),
});

const alertStatus = z.enum(STOCK_ALERT_STATUSES, 'Status do alerta desconhecido').optional();
/** Which stock alerts to list. Callers may send a status, such as 'pending', or an object with a `status`. */
export const stockAlertFilter = z.union([
  z.object({ status: alertStatus }),
  alertStatus.transform((status) => ({ status })),
]);

/** The page of a list to return, and the number of entries on each page. The defaults are page 1 and 50 entries. */
export const pages = {
  page: count('Página')
    .default(0)
    .transform((page) => page || 1),
  limit: count('Limite')
    .max(1000, 'Limite: no máximo 1000')
    .default(0)
    .transform((limit) => limit || 50),
};

export const movementFilters = z
  .object({
    productId: recordId.nullish(),
    type: z.enum(STOCK_MOVEMENT_TYPES, 'Tipo de movimentação desconhecido').nullish(),
    createdBy: text('Usuário').nullish(),
    startDate: time('Início do período').optional(),
    endDate: time('Fim do período').optional(),
    ...pages,
  })
  .prefault({});

/**
 * A period between two times, including both. Without `start`, it begins 30 days ago. Without `end`, it lasts until
 * now.
 */
export const stockPeriod = z
  .object({ start: time('Início do período').optional(), end: time('Fim do período').optional() })
  .prefault({});

export const newStockCount = z.object({
  name: text('Nome do balanço').regex(/\S/, 'Informe o nome do balanço'),
  categoryId: recordId.nullish(),
});

export const countedProducts = z.array(
  z.object({
    productId: recordId,
    /** The counted quantity. Null if this product wasn't counted: its stock then stays as it is. */
    countedQuantity: quantity('Quantidade contada').nullable(),
  }),
);

export type StockAlertFilter = z.input<typeof stockAlertFilter>;
export type ManualStockAdjustment = z.input<typeof manualStockAdjustment>;
export type StockBatch = z.input<typeof stockBatch>;
export type RecipeItem = z.input<typeof recipeItem>;
export type MovementFilters = z.input<typeof movementFilters>;
export type StockPeriod = z.input<typeof stockPeriod>;
export type NewStockCount = z.input<typeof newStockCount>;
export type CountedProduct = z.input<typeof countedProducts>[number];
