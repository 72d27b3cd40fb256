/*
 * Writes a report as a CSV file and returns the result of exportTable. The rows come as batches
 * from a generator: small summaries in one batch, stored orders and customers slice by slice, so a
 * long period needn't be held in memory at once.
 */
import { reader } from '@main/db/reader';
import { slicesOf } from '@main/db/slices';
import { readInput } from '@main/utils/read-input';
import type { ReportsChannels, ReportType } from '@shared/channels/reports';
import { customers, orders } from '@shared/db/schema';
import { csvExport } from '@shared/schemas/reports';
import { asc, getTableColumns, sql } from 'drizzle-orm';
import type { SQLiteColumn } from 'drizzle-orm/sqlite-core';

import { exportTable, type Slices } from '../exported-files';
import { isWithin, type Period, periodOf } from '../finance/period';
import { waitersSalesIn } from './customers-and-waiters';
import { productsSoldIn } from './products';

export async function exportCsv(request: Parameters<ReportsChannels['reports:exportCSV']>[0]): Promise<string> {
  const { type, startDate, endDate } = readInput(csvExport, request);
  return exportTable(type, rowsOf(type, periodOf(startDate, endDate)));
}

/**
 * A type that isn't named here exports the orders of the period.
 */
function rowsOf(type: ReportType, period: Period): Slices {
  if (type === 'produtos') return listed(productsSoldIn(period), { productName: 'name' });
  if (type === 'garcom') return listed(waitersSalesIn(period));
  if (type === 'clientes') return stored(customers, getTableColumns(customers), period);
  const {
    requestId: _requestId,
    isBillPayment: _isBillPayment,
    paidOnline: _paidOnline,
    isPaidAhead: _isPaidAhead,
    paymentId: _paymentId,
    ...columns
  } = getTableColumns(orders);
  // A new column of the orders table appears in the file by itself unless it is taken out above.
  return stored(orders, columns, period);
}

/** Exports the result of a query that has few rows, in one batch. */
async function* listed(query: PromiseLike<object[]>, headers: Record<string, string> = {}): Slices {
  // Without rows nothing is yielded, not even the header.
  const rows = await query;
  if (rows[0]) yield [Object.keys(rows[0]).map((name) => headers[name] ?? name), ...rows.map(Object.values)];
}

async function* stored(
  table: typeof orders | typeof customers,
  columns: Record<string, SQLiteColumn>,
  period: Period,
): Slices {
  const slices = await slicesOf(table, isWithin(period, table.createdAt), 'oldest');
  if (slices.length > 0) yield [Object.keys(columns)];
  // Keeps the keys in the order of the header, because values() returns bare arrays that are
  // matched by position.
  const fields = Object.fromEntries(Object.entries(columns).map(([name, column]) => [name, asText(column)]));
  for (const slice of slices) {
    yield await reader.select(fields).from(table).where(slice).orderBy(asc(table.id)).values();
  }
}

/**
 * SQLite stores booleans as 0 and 1. A null also becomes 'false' here.
 */
const asText = (column: SQLiteColumn) =>
  column.dataType === 'boolean' ? sql<string>`iif(${column}, 'true', 'false')` : column;
