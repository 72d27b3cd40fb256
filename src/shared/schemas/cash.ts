import { z } from 'zod';

import { roundToCents } from '../utils/money';
import { number, reais, recordId, text, wholeNumber } from './fields';

const notes = text('Observações').nullish();

export const cashMovement = z.object({
  type: z.enum(['cashin', 'cashout'], 'Tipo de movimentação inválido'),
  amount: reais('Valor'),
  description: text('Descrição').nullish(),
  categoryId: recordId.nullish(),
  /**
   * An id that the screen gives to each new movement. A retry sends the same id, so the movement is recorded only once.
   */
  requestId: text('Código do envio').nullish(),
});

const REASON_MISSING = 'ID e motivo são obrigatórios.';
export const movementCancellation = z.object({
  id: z.int(REASON_MISSING).positive(REASON_MISSING),
  reason: z.string(REASON_MISSING).min(1, REASON_MISSING),
});

export const countedMoney = z.object({
  countedCash: reais('Dinheiro contado').default(0),
  countedCard: reais('Cartão contado').default(0),
  countedPix: reais('Pix contado').default(0),
  notes,
  sessionId: recordId.optional(),
});

/** An amount that may be negative: refunds by card can be higher than the sales by card. */
const balance = (field: string) => number(field).transform(roundToCents).default(0);

export const confirmedMoney = z.object({
  finalCash: reais('Dinheiro conferido').default(0),
  finalCard: balance('Cartão conferido'),
  finalPix: balance('Pix conferido'),
  finalNotes: notes,
});

export const newCashCategory = z.object({ name: text('Nome da categoria').regex(/\S/, 'Informe o nome da categoria') });
export const sessionsShown = wholeNumber('Limite').min(1, 'Limite: deve ser pelo menos 1').default(30);

/** Which sections a shift's closing report has. A missing field has its value from `DEFAULT_CASH_REPORT_CONFIG`. */
export const cashReportConfig = z
  .object({
    showPaymentMethods: z.boolean().optional(),
    showChannels: z.boolean().optional(),
    showExpenses: z.boolean().optional(),
    showReconciliation: z.boolean().optional(),
  })
  .catch({});
export type CashReportConfig = z.infer<typeof cashReportConfig>;

export const DEFAULT_CASH_REPORT_CONFIG: Required<CashReportConfig> = {
  showPaymentMethods: true,
  showChannels: false,
  showExpenses: true,
  showReconciliation: true,
};

export type CashMovementRequest = z.input<typeof cashMovement>;
export type MovementCancellation = z.input<typeof movementCancellation>;
