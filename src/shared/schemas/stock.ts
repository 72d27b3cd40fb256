import { z } from 'zod';

import { STOCK_ALERT_STATUSES, STOCK_MOVEMENT_TYPES } from '../types/values';
import { count, number, recordId, text, time } from './fields';

/** Beyond any larder, and small enough that quantities can be added up. */
const MOST_UNITS = 1_000_000_000;

export const quantity = (field: string, least = -MOST_UNITS) =>
  number(field).min(least, `${field}: valor inválido`).max(MOST_UNITS, `${field}: valor inválido`);

/** Of one unit. It may have more decimals than money. */
export const unitCost = quantity('Custo unitário', 0);

export const STOCK_ADJUSTMENT_CATEGORIES = ['acerto', 'perda', 'consumo', 'avaria', 'doacao'] as const;

const origin = {
  category: z.enum(STOCK_ADJUSTMENT_CATEGORIES, 'Motivo do ajuste desconhecido').optional(),
  reason: text('Motivo').optional(),
};
export const stockUser = text('Usuário').optional();

/** The screen's own mark: sent again after a lost answer, nothing is booked twice. */
export const requestId = text('Código do envio').optional();

export const manualStockAdjustment = z.object({
  productId: recordId,
  /** What was counted, not the difference. */
  newQty: quantity('Nova quantidade'),
  ...origin,
  user: stockUser,
});

const stockAdjustment = z.object({
  productId: recordId,
  /** Signed: above 0 adds to stock. */
  quantity: quantity('Quantidade'),
  type: z.enum(STOCK_MOVEMENT_TYPES, 'Tipo de movimentação desconhecido'),
  /** What one unit of what comes in was bought for: it enters the average, and the supplier's price. */
  unitCost: unitCost.optional(),
  supplierId: recordId.nullish(),
  ...origin,
});

export const stockBatch = z.object({ items: z.array(stockAdjustment), requestId });

export const recipeItem = z.object({
  /** A stored line's. */
  id: recordId.optional(),
  ingredientId: recordId,
  /** What one unit of the product consumes. */
  quantity: quantity('Quantidade do ingrediente', 0),
  unit: text('Unidade').optional(),
  notes: text('Observações').nullish(),
});

const alertStatus = z.enum(STOCK_ALERT_STATUSES, 'Situação de alerta desconhecida').optional();
/** The status alone, or by its name. */
export const stockAlertFilter = z.union([
  z.object({ status: alertStatus }),
  alertStatus.transform((status) => ({ status })),
]);

/** A list's pages. What isn't said, or is 0, is the first one. */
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

/** Instants, both included. Without a start it begins 30 days ago, without an end it lasts until now. */
export const stockPeriod = z
  .object({ start: time('Início do período').optional(), end: time('Fim do período').optional() })
  .prefault({});

export const newStockCount = z.object({
  name: text('Nome da contagem').regex(/\S/, 'Informe o nome da contagem'),
  categoryId: recordId.nullish(),
});

export const countedProducts = z.array(
  z.object({
    productId: recordId,
    /** Null where nobody has counted: the stock stays as it is. */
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
