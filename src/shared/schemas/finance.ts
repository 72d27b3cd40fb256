import { z } from 'zod';

import { CASH_CATEGORY_TYPES, FINANCIAL_RECORD_STATUSES, FINANCIAL_RECORD_TYPES } from '../types/values';
import { roundToCents } from '../utils/money';
import { count, flag, MOST_MONEY, number, recordId, text } from './fields';

const isDay = (value: string): boolean => /^\d{4}-\d\d-\d\d$/.test(value) && !Number.isNaN(Date.parse(value));

/** A day such as "2026-12-25", or an empty text. A longer text, such as "2026-12-25T18:30:00Z", is cut to the day. */
const dayOrNone = (field: string) =>
  text(field)
    .transform((value) => value.split('T')[0]!)
    .refine((value) => value === '' || isDay(value), `${field}: data inválida`);

const status = z.enum(FINANCIAL_RECORD_STATUSES, 'Status inválido');

export const entriesRequest = z.object({
  startDate: dayOrNone('Início do período').optional(),
  endDate: dayOrNone('Fim do período').optional(),
  status: status.optional(),
  limit: count('Limite').optional(),
  offset: count('Início da lista').default(0),
});

/** An amount in reais. It is negative for a credit note. */
const balance = (field: string) =>
  z.preprocess(
    (value) => (value === '' || value === null ? undefined : typeof value === 'string' ? Number(value) : value),
    number(field)
      .min(-MOST_MONEY, `${field}: valor baixo demais`)
      .max(MOST_MONEY, `${field}: valor alto demais`)
      .transform(roundToCents)
      .optional(),
  );

export const newRecord = z.object({
  type: z.enum(FINANCIAL_RECORD_TYPES, 'Escolha entre receber e pagar'),
  description: text('Descrição').regex(/\S/, 'Informe a descrição'),
  dueDate: dayOrNone('Vencimento').refine(Boolean, 'Informe o vencimento'),
  amount: balance('Valor'),
  netAmount: balance('Valor líquido'),
  paymentDate: text('Data do pagamento').nullish(),
  status: status.optional(),
  /** The category's id, or null. A form without a choice sends an empty text or 0, which count as null. */
  categoryId: z.preprocess((id) => (id === '' || id === 0 ? null : id), recordId.nullish()),
  integrationId: text('Plataforma').nullish(),
});

export const recordChange = newRecord.partial();

export const newCategory = z.object({
  name: text('Nome da categoria').regex(/\S/, 'Informe o nome da categoria'),
  type: z.enum(CASH_CATEGORY_TYPES, 'Escolha entre receita e despesa').optional(),
  parentId: recordId.nullish(),
  showInPos: flag('Visível no PDV').optional(),
  active: flag('Ativa').optional(),
});
export const categoryChange = newCategory.partial();

const statementLines = z.array(z.object({ name: text('Categoria'), total: number('Total') }));

export const statementExport = z.object({
  dreData: z.object(
    {
      revenues: statementLines,
      expenses: statementLines,
      totalRevenues: number('Total das receitas'),
      totalExpenses: number('Total das despesas'),
    },
    'Não há demonstrativo para exportar',
  ),
  startDate: dayOrNone('Início do período'),
  endDate: dayOrNone('Fim do período'),
  totalReceivables: number('Total a receber'),
  totalPayables: number('Total a pagar'),
  netBalance: number('Resultado'),
});
