import { z } from 'zod';

import { REPORT_TYPES } from '../channels/reports';
import { dayOf, parseUtc } from '../utils/dates';
import { reference, time, wholeNumber } from './fields';

/** A day such as "2026-12-25". A time is converted to its local day. */
const day = (field: string) =>
  time(field).transform((value) => (value.length === 'AAAA-MM-DD'.length ? value : dayOf(parseUtc(value))));

const atMost = wholeNumber('Limite').min(1, 'Limite: deve ser pelo menos 1');

export const reportPeriod = z.object(
  { startDate: day('Início do período'), endDate: day('Fim do período') },
  'Informe o período',
);

export const salesGrouping = reportPeriod.extend({ groupBy: z.string().optional() });
export const productRanking = reportPeriod.extend({ limit: atMost.default(10) });
export const historyPage = reportPeriod.extend({
  limit: atMost.optional(),
  after: reference('Pedido inválido').optional(),
});
export const csvExport = reportPeriod.extend({ type: z.enum(REPORT_TYPES, 'Este relatório não pode ser exportado') });
