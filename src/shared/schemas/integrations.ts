import { z } from 'zod';

import { flag } from './fields';

/** A number as staff have typed it, such as "3,2". The field may also be empty. */
const typedNumber = (field: string) =>
  z
    .union([z.string(), z.number()], `${field}: informe um número`)
    .refine((typed) => /^(\d+([.,]\d*)?)?$/.test(String(typed)), `${field}: informe um número`);

/** The settings of the connection with iFood or 99Food. Both have these fields, and further ones of their own. */
export const integrationSettings = z
  .looseObject(
    {
      autoConfirm: flag('Confirmação automática'),
      /** True if staff have stopped taking orders from this marketplace. */
      pollingPaused: flag('Loja fechada'),
      widgetEnabled: flag('Widget de chat'),
      /** True if orders that were paid online are added to the accounts receivable once they are finished. */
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
