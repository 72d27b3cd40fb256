/*
 * Translates the marketplaces' codes for statuses, actions, dispute types and answer reasons into
 * Portuguese, and gives each status a badge colour. The tables accept any string as a key, so the
 * compiler doesn't report a missing code: the lookup yields undefined, and the component falls
 * back to the code itself. Where a long and a short table exist, the detail view reads the long
 * one and the list the short one, so a new code belongs in both.
 */
import type { Tone } from '@renderer/ui';

/** Portuguese labels for the marketplaces' codes. A code without a label is shown as it is. */
type Labels = Readonly<Record<string, string>>;

/**
 * Used for the detail view's badge and footer and for each event in the history. The colour of the
 * detail view's badge comes from `DISPUTE_STATUS_BADGES`, so a new status needs an entry there
 * too. These labels say who refused, while the short ones show "Rejeitado" for both `REJECTED` and
 * `REJECTED_BY_MERCHANT`.
 */
export const DISPUTE_STATUS_LABELS: Labels = {
  PENDING: 'Aguardando sua ação',
  ACCEPTED: 'Aceito e Concluído',
  ACCEPTED_BY_MERCHANT: 'Aceito por você',
  REJECTED: 'Recusado pelo iFood',
  REJECTED_BY_MERCHANT: 'Recusado por você',
  ALTERNATIVE_PROPOSED: 'Aguardando resposta do cliente',
  ALTERNATIVE_REPLIED: 'Proposta respondida',
  ALTERNATIVE_REJECTED_BY_CUSTOMER: 'Proposta recusada pelo cliente',
  CONCLUDED: 'Concluído',
  RESOLVED: 'Resolvido',
  EXPIRED: 'Expirado',
  UNKNOWN: 'Encerrado',
};

/** Short labels for a dispute's status, for the list of disputes. */
export const DISPUTE_STATUS_BADGES: Readonly<Record<string, { label: string; tone: Tone }>> = {
  PENDING: { label: 'Aguardando Você', tone: 'warning' },
  ACCEPTED: { label: 'Aceito e Concluído', tone: 'success' },
  ACCEPTED_BY_MERCHANT: { label: 'Aceito por Você', tone: 'success' },
  REJECTED: { label: 'Rejeitado', tone: 'danger' },
  REJECTED_BY_MERCHANT: { label: 'Rejeitado', tone: 'danger' },
  ALTERNATIVE_PROPOSED: { label: 'Aguardando Cliente', tone: 'info' },
  ALTERNATIVE_REPLIED: { label: 'Cliente Respondeu', tone: 'brand' },
  ALTERNATIVE_REJECTED_BY_CUSTOMER: { label: 'Proposta Recusada', tone: 'danger' },
  CONCLUDED: { label: 'Concluído', tone: 'success' },
  RESOLVED: { label: 'Resolvido', tone: 'success' },
  EXPIRED: { label: 'Expirado', tone: 'danger' },
  UNKNOWN: { label: 'Encerrado', tone: 'neutral' },
};

/**
 * The action is the main heading of the detail view, where there is room for the full wording.
 */
export const DISPUTE_ACTION_LABELS: Labels = {
  CANCELLATION: 'Cancelamento Total',
  PARTIAL_CANCELLATION: 'Cancelamento Parcial',
  PROPOSED_AMOUNT_REFUND: 'Proposta de Reembolso',
  PROPOSED_ADDITIONAL_TIME: 'Proposta de Tempo Adicional',
  VOID: 'Sem Ação',
};

/**
 * Follows the customer's name on a single line that is cut off when it gets too long.
 */
export const DISPUTE_ACTION_SHORT_LABELS: Labels = {
  CANCELLATION: 'Cancelamento Total',
  PARTIAL_CANCELLATION: 'Cancelamento Parcial',
  PROPOSED_AMOUNT_REFUND: 'Proposta Reembolso',
  PROPOSED_ADDITIONAL_TIME: 'Tempo Adicional',
  VOID: 'Sem Ação',
  UNKNOWN: 'Disputa',
};

/** The types of iFood's disputes, which iFood calls "handshakes". */
export const DISPUTE_HANDSHAKE_TYPE_LABELS: Labels = {
  AFTER_DELIVERY: 'Após Entrega',
  DELAY: 'Atraso na Entrega',
  PREPARATION_TIME: 'Durante Preparo',
  AFTER_DELIVERY_PARTIALLY: 'Parcial Após Entrega',
};

/**
 * Shares the first line of a list entry with the order's reference and the time left, so "Parcial
 * Após Entrega" is reduced to "Parcial" here.
 */
export const DISPUTE_HANDSHAKE_TYPE_SHORT_LABELS: Labels = {
  AFTER_DELIVERY: 'Após Entrega',
  DELAY: 'Atraso',
  PREPARATION_TIME: 'Preparo',
  AFTER_DELIVERY_PARTIALLY: 'Parcial',
};

/** The reasons that staff can choose when they answer a dispute, by the marketplace's code. */
export const DISPUTE_REASON_LABELS: Labels = {
  HIGH_STORE_DEMAND: 'Alta Demanda na Loja',
  STORE_SYSTEM_ISSUES: 'Problemas no Sistema da Loja',
  STORE_INTERNAL_DIFFICULTIES: 'Dificuldades Internas da Loja',
  LACK_OF_DRIVERS: 'Falta de Entregadores',
  OPERATIONAL_ISSUES: 'Problemas Operacionais',
  ORDER_OUT_FOR_DELIVERY: 'Pedido Já Saiu para Entrega',
  DRIVER_IS_ALREADY_AT_THE_ADDRESS: 'Entregador Já Está no Endereço',
  OTHER_REASONS: 'Outros Motivos',
};
