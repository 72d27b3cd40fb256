/*
 * Times each report over a full year of 200,000 orders against plain SQL queries for similar
 * figures, then checks how long sales wait while the reports run. Before any timing, it stores the
 * year and compares two sets of its figures, so a mismatch stops the run. The reports are measured
 * in processor time, one at a time. The sales are measured in elapsed time, because there the
 * waiting is what counts. All ratios share one limit.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate as immediate, setTimeout as wait } from 'node:timers/promises';

import type { CreateOrderRequest } from '@shared/channels/orders';

// ZARNFOOD_DATA must be set before the imports below, because importing @main/db opens the database in that folder.
const folder = mkdtempSync(join(tmpdir(), 'zarnfood-bench-'));
process.env.ZARNFOOD_DATA = folder;
process.env.LOG_LEVEL = 'error';
const { runMigrations, sqlite } = await import('@main/db');
const { runSeed } = await import('@main/db/seed');
const { financialService } = await import('@main/services/financial.service');
const { orderService } = await import('@main/services/order.service');
const { cashierService } = await import('@main/services/cashier.service');
const { reportsService } = await import('@main/services/reports.service');
const { exportCsv } = await import('@main/services/reports/csv-export');
const { processorTimeOf } = await import('@tests/support/processor-time');
const { countSalesYear, storeSalesYear } = await import('@tests/support/sales-year');

/**
 * Last year is complete, so the period holds no future dates on whatever day this runs.
 */
const YEAR = new Date().getFullYear() - 1;
const ORDERS = 200_000;
/** Each report is repeated for this long, and its fastest run counts, because the times of single runs vary a lot. */
const MS_FOR_EACH = 2000;
const BOUND = 3;

await runMigrations();
await runSeed();
storeSalesYear(YEAR, ORDERS);
const { read, counted } = await countSalesYear(YEAR);
assert.deepEqual(read, counted);

const period = { startDate: `${YEAR}-01-01`, endDate: `${YEAR}-12-31` };
/**
 * `datetime()` brings dates written in different formats into one form before they are compared as
 * text.
 */
const sold = `FROM orders WHERE status <> 'cancelled' AND datetime(created_at) BETWEEN '${YEAR}-01-01' AND '${YEAR + 1}-01-01'`;
/**
 * Removes the status condition for queries that also need cancelled orders. The text must match
 * the one in `sold` exactly, or `replace` changes nothing and the condition stays.
 */
const ofPeriod = sold.replace(`status <> 'cancelled' AND`, '');
/**
 * Turns each order into one row per line, so queries on it must sum line subtotals: an order's
 * total would count once for each of its lines.
 */
const lines = sold.replace('FROM orders', 'FROM orders JOIN order_items ON order_id = orders.id');

const sale: CreateOrderRequest = {
  order: { source: 'counter', orderType: 'pickup', paymentMethod: 'cash', subtotal: 40, total: 40 },
  items: [{ productId: null, productName: 'Pizza', unitPrice: 40, quantity: 1 }],
};

/** Each report of the year, followed by the plain SQL queries that it is compared with. */
const reports: Record<string, [report: () => Promise<unknown>, ...bare: string[]]> = {
  vendas: [
    () => reportsService.salesByPeriod(period),
    `SELECT date(created_at), source, sum(total), count(*) ${sold} GROUP BY 1, 2`,
  ],
  pagamentos: [
    () => reportsService.salesByPayment(period),
    `SELECT payment_method, sum(total), count(*) ${sold} GROUP BY 1`,
  ],
  horários: [
    () => reportsService.ordersByHour(period),
    `SELECT strftime('%w%H', created_at), count(*) ${sold} GROUP BY 1`,
  ],
  produtos: [
    () => reportsService.topProducts({ ...period, limit: 15 }),
    `SELECT product_name, sum(quantity), sum(order_items.subtotal) ${lines} GROUP BY 1 ORDER BY 3 DESC LIMIT 15`,
    `SELECT sum(total) ${sold}`,
  ],
  clientes: [
    () => reportsService.customerStats(period),
    `SELECT customer_id, sum(total), count(*) ${sold} GROUP BY 1 ORDER BY 2 DESC LIMIT 10`,
    `SELECT count(DISTINCT customer_id) ${ofPeriod}`,
    `SELECT avg(total) ${sold}`,
  ],
  operação: [
    () => reportsService.operationalStats(period),
    `SELECT source, status = 'cancelled', count(*), avg(unixepoch(ready_at) - unixepoch(confirmed_at)) ${ofPeriod} GROUP BY 1, 2`,
  ],
  garçons: [() => reportsService.waiterStats(period), `SELECT waiter_id, sum(total), count(*) ${sold} GROUP BY 1`],
  caixa: [
    () => reportsService.cashierCheck(period),
    `SELECT payment_method, sum(total), count(*) ${sold} AND payment_status = 'paid' GROUP BY 1`,
    `SELECT sum(total) ${ofPeriod} AND status = 'cancelled'`,
  ],
  histórico: [
    () => reportsService.orderHistory({ ...period, limit: 200 }),
    `SELECT * ${ofPeriod} ORDER BY datetime(created_at) DESC LIMIT 200`,
  ],
  demonstrativo: [
    () => financialService.getEntries({ ...period, limit: 200 }),
    `SELECT sum(total) ${sold} AND id NOT IN (SELECT order_id FROM financial_record_items)`,
    `SELECT id, total ${sold} AND id NOT IN (SELECT order_id FROM financial_record_items) ORDER BY id LIMIT 200`,
  ],
  exportação: [() => exportCsv({ ...period, type: 'vendas' }), `SELECT * ${ofPeriod}`],
};

// The first entry of each array is the report, and the rest are its queries, whose times count
// together as one baseline.
for (const [name, [report, ...bare]] of Object.entries(reports)) {
  const times = { ours: [] as number[], bare: [] as number[] };
  const end = performance.now() + MS_FOR_EACH;
  // Report and queries alternate until the time is up, so both get the same number of runs under
  // similar conditions. The loop checks the clock only between rounds, so a slow report still
  // finishes its last one.
  while (performance.now() < end) {
    times.ours.push(await processorTimeOf(report));
    // Preparing the SQL is part of the baseline's time. `raw()` returns rows as arrays, which
    // saves building an object for each.
    times.bare.push(await processorTimeOf(() => bare.forEach((query) => sqlite.prepare(query).raw().all())));
  }
  print(`relatório do ano: ${name}`, Math.min(...times.ours), Math.min(...times.bare));
}

const readAll = async () => {
  for (const [report] of Object.values(reports)) await report();
};
cashierService.openSession({ initialFloat: 0, openedBy: 'Ana' });
/**
 * Sells for three seconds with no report running, as the baseline for the sales below.
 */
const alone = await sellDuring(wait(3000));
// `readAll()` starts the reports as the argument is evaluated, and the sales run between their
// steps on the same thread.
print('venda durante todos eles', await sellDuring(readAll()), alone);

sqlite.close();
rmSync(folder, { recursive: true, force: true });

/** Sells until `work` is done and returns the 90th percentile of how long a sale took, in milliseconds. */
async function sellDuring(work: Promise<unknown>): Promise<number> {
  let isDone = false;
  void work.finally(() => (isDone = true));
  const times: number[] = [];
  while (!isDone) {
    times.push(
      await timeOf(async () => {
        // Waits for a turn of the event loop inside the timed action. A report that holds the
        // thread thus lengthens the measured sale, as it would for a cashier whose request has to
        // wait.
        await immediate();
        orderService.createOrder(sale);
      }),
    );
    // The pause gives the reports time to go on between two sales.
    await wait(5);
  }
  return times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.9)]!;
}

async function timeOf(action: () => unknown): Promise<number> {
  const start = performance.now();
  await action();
  return performance.now() - start;
}

/**
 * Only records a failure in `exitCode`, so the remaining reports are still measured and the folder
 * is removed.
 */
function print(name: string, time: number, baseline: number): void {
  const ratio = time / baseline;
  console.log(`${name} ${ratio.toFixed(2)}x (${time.toFixed(1)} ms) ${BOUND}x`);
  if (ratio > BOUND) process.exitCode = 1;
}
