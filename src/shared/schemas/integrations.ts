import { z } from 'zod';

import { flag } from './fields';

/** Kept as it came, as a rule the text that was typed; emptied, its default holds. */
const typedNumber = (field: string) =>
  z
    .union([z.string(), z.number()], `${field}: informe um número`)
    .refine((typed) => /^(\d+([.,]\d*)?)?$/.test(String(typed)), `${field}: informe um número`);

/** What an integration keeps for itself, iFood's and 99Food's alike; each has keys of its own besides these. */
export const integrationSettings = z
  .looseObject(
    {
      /** New orders are confirmed without anybody's doing. */
      autoConfirm: flag('Confirmação automática'),
      /** The restaurant has stopped taking orders from there. */
      pollingPaused: flag('Loja fechada'),
      widgetEnabled: flag('Widget de chat'),
      /** Finished orders that were paid online become receivables. */
      autoLaunchReceivables: flag('Contas a receber automático'),
      payoutPlan: z.enum(['4_weeks', '1_week'], 'Plano de recebimento desconhecido'),
      commissionFeePercent: typedNumber('Taxa de comissão'),
      onlinePaymentFeePercent: typedNumber('Taxa do pagamento online'),
      anticipationEnabled: flag('Antecipação'),
      anticipationDays: typedNumber('Dias para receber'),
      anticipationFeePercent: typedNumber('Taxa da antecipação'),
    },
    'Configurações inválidas',
  )
  .partial();

export type IntegrationSettings = z.input<typeof integrationSettings>;
