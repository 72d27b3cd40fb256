import { z } from 'zod';

import { STOCK_ALERT_STATUSES, STOCK_MOVEMENT_TYPES } from '../types/values';
import { number, recordId, text } from './fields';

/** Beyond any larder, and small enough that quantities can be added up. */
const MOST_UNITS = 1_000_000_000;

const quantity = (field: string, least = -MOST_UNITS) =>
  number(field).min(least, `${field}: valor inválido`).max(MOST_UNITS, `${field}: valor inválido`);

const origin = {
  category: z.enum(['acerto', 'perda', 'consumo', 'avaria', 'doacao'], 'Motivo do ajuste desconhecido').optional(),
  reason: text('Motivo').optional(),
};
export const stockUser = text('Usuário').optional();

export const manualStockAdjustment = z.object({
  productId: recordId,
  /** What was counted, not the difference. */
  newQty: quantity('Nova quantidade'),
  ...origin,
  user: stockUser,
});

export const stockAdjustment = z.object({
  productId: recordId,
  /** Signed: above 0 adds to stock. */
  quantity: quantity('Quantidade'),
  type: z.enum(STOCK_MOVEMENT_TYPES, 'Tipo de movimentação desconhecido'),
  ...origin,
});

export const recipeItem = z.object({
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

export type StockAlertFilter = z.input<typeof stockAlertFilter>;
export type ManualStockAdjustment = z.input<typeof manualStockAdjustment>;
export type BatchAdjustmentItem = z.input<typeof stockAdjustment>;
export type RecipeItem = z.input<typeof recipeItem>;
