import { z } from 'zod';

import { flag } from './fields';

/** As it was typed, or the number itself; emptied, its default holds. */
const typedNumber = (field: string) =>
  z
    .union([z.string(), z.number()], `${field}: informe um número`)
    .refine((typed) => /^(\d+([.,]\d*)?)?$/.test(String(typed)), `${field}: informe um número`);

/** What a marketplace's tab and the header may change. Each marketplace has keys of its own besides these. */
export const integrationSettings = z
  .looseObject(
    {
      autoConfirm: flag('Confirmação automática'),
      pollingPaused: flag('Loja fechada'),
      widgetEnabled: flag('Widget de chat'),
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
