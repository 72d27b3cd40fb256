import { readFileSync } from 'node:fs';

import { db } from '@main/db';
import { ipcDispatcher } from '@main/ipc/dispatcher';
import { registerFinancialHandlers } from '@main/ipc/financial.handlers';
import * as system from '@main/shell/system';
import type { EntriesRequest, FinancialEntries, RecordInput, StatementExport } from '@shared/channels/financial';
import { cashCategories, cashMovements, financialRecordItems, orders } from '@shared/db/schema';
import type { Outcome } from '@shared/types/outcome';
import { openForSales } from '@tests/support/selling';
import { beforeEach, expect, test, vi } from 'vitest';

import { cashierService } from '../cashier.service';
import { financialService } from '../financial.service';

vi.mock('@main/shell/system', { spy: true });
process.env.TZ = 'America/Sao_Paulo';
registerFinancialHandlers();

const JANUARY = { startDate: '2026-01-01', endDate: '2026-01-31' };
const LAST_EVENING = '2026-02-01 01:30:00'; // 22:30 on January 31 in São Paulo

let sessionId: number;
beforeEach(async () => {
  sessionId = (await openForSales()).session.id;
});

const ask = async <Data extends object = object>(channel: string, request?: unknown) =>
  (await ipcDispatcher.dispatch(channel, request)) as Outcome<Data>;
const save = (record: RecordInput) => ask('financial:upsertRecord', record);
const category = (name: string, type: 'revenue' | 'expense') =>
  db.insert(cashCategories).values({ name, type }).returning().get().id;
const sell = (fields: Partial<typeof orders.$inferInsert> = {}) =>
  db
    .insert(orders)
    .values({
      source: 'counter',
      status: 'delivered',
      paymentStatus: 'paid',
      paymentMethod: 'pix',
      total: 10,
      createdAt: LAST_EVENING,
      ...fields,
    })
    .returning()
    .get();
async function entries(request: EntriesRequest = JANUARY) {
  const answer = await ask<FinancialEntries>('financial:getRecords', request);
  if (!answer.success) throw new Error(answer.error);
  return answer;
}

/** Adds records, expenses and sales, of which only some belong into the books of January. */
async function fillBooks() {
  await save({ type: 'payable', description: 'Aluguel', amount: 1000, dueDate: '2026-01-05' });
  await save({ type: 'payable', description: 'Luz', amount: 200, dueDate: '2026-02-05' });
  const payroll = category('Vales', 'expense');
  const spend = (fields: Partial<typeof cashMovements.$inferInsert>) =>
    db
      .insert(cashMovements)
      .values({ sessionId, type: 'cashout', amount: 30, categoryId: payroll, createdAt: LAST_EVENING, ...fields })
      .run();
  [{}, { categoryId: null }, { cancelled: true }, { type: 'cashin' as const }].forEach(spend);

  const sold = sell();
  sell({ createdAt: '2026-02-01T03:00:00.000Z' });
  sell({ paymentStatus: 'pending' });
  sell({ paymentMethod: null });
  sell({ status: 'cancelled' });
  sell({ source: 'ifood', paymentMethod: 'ifood_online' });
  const online = { source: '99food', paymentMethod: '99food_online' } as const;
  sell({ ...online, total: 7 });
  const paidOut = sell(online);
  const plan = { payoutPlan: '1_week', commissionFeePercent: 10, onlinePaymentFeePercent: 0 };
  financialService.processNinefoodOnlineOrder(paidOut, {
    ...plan,
    anticipationEnabled: false,
    anticipationDays: 0,
    anticipationFeePercent: 0,
  });
  return { sold, payroll };
}

test('the books list sales and expenses from a month’s last evening in that month, not in the next one', async () => {
  const { sold } = await fillBooks();
  const { records, debug } = await entries();
  expect(records).toMatchObject([
    { id: 1, description: 'Aluguel', netAmount: 1000 },
    { id: 'cm_2', description: 'Despesa de caixa', amount: 30, dueDate: '2026-01-31', status: 'paid', fromCash: true },
    { id: `ord_${sold.id}`, description: `Venda PDV #${sold.id} (Pix)`, dueDate: '2026-01-31', fromOrders: true },
  ]);
  expect(debug).toEqual({ ...JANUARY, fromDb: 1, fromCash: 1, fromOrders: 1 });

  const february = await entries({ startDate: '2026-02-01', endDate: '2026-02-28' });
  expect(february.records).toMatchObject([
    { integrationId: 'ninefood', netAmount: 9 },
    { id: 2 },
    { fromOrders: true },
  ]);
  expect((await entries({})).records.map(({ id }) => id)).toEqual([3, 2, 1]);
  expect((await entries({ endDate: '9999-12-31' })).debug).toMatchObject({ fromDb: 3, fromOrders: 2 });
});

test('the income statement leaves out sales that are unpaid, cancelled or paid through a marketplace', async () => {
  const { payroll } = await fillBooks();
  const { dreData, totals } = await entries();
  expect(dreData).toEqual({
    revenues: [{ id: expect.any(Number) as number, name: 'Vendas PDV / Caixa', total: 10 }],
    expenses: [
      { id: payroll, name: 'Vales', total: 30 },
      { id: 0, name: 'Outras Despesas', total: 1000 },
    ],
    totalRevenues: 10,
    totalExpenses: 1030,
  });
  expect(totals).toEqual({ totalReceivables: 10, totalPayables: 1030, netBalance: -1020 });
});

test('the books show the total of the online sales that aren’t in a payout yet, for each marketplace', async () => {
  await fillBooks();
  expect((await entries()).withoutPayout).toEqual([
    { source: '99food', total: 7 },
    { source: 'ifood', total: 10 },
  ]);
});

test('the entries in the books are loaded page by page, and each page comes with the sums of the whole period', async () => {
  for (const dueDate of ['2026-01-02', '2026-01-03']) {
    await save({ type: 'receivable', description: 'Evento', amount: 5, dueDate });
  }
  const sales = [sell(), sell(), sell()].map(({ id }) => `ord_${id}`);
  const idsOf = async (page: EntriesRequest) => (await entries({ ...JANUARY, ...page })).records.map(({ id }) => id);
  expect(await idsOf({ limit: 3 })).toEqual([2, 1, sales[0]]);
  expect(await idsOf({ limit: 3, offset: 3 })).toEqual(sales.slice(1));
  expect(await idsOf({ status: 'paid', offset: 1 })).toEqual(sales.slice(1));
  expect(await idsOf({ status: 'pending' })).toEqual([2, 1]);
  expect((await entries({ ...JANUARY, limit: 0 })).totals.totalReceivables).toBe(40);
});

test('a new entry in the books that is sent twice with the same request id is stored once', async () => {
  const rent = {
    type: 'payable',
    description: 'Aluguel',
    amount: 1000,
    dueDate: '2026-01-05',
    requestId: 'a',
  } as const;
  for (const sent of [rent, rent, { ...rent, requestId: 'b' }]) expect(await save(sent)).toEqual({ success: true });
  expect((await entries()).records).toHaveLength(2);
});

test('staff can change and delete an entry that they have added to the books', async () => {
  await save({
    type: 'payable',
    description: 'Gás',
    amount: 100,
    dueDate: '2026-01-05T10:00:00',
    categoryId: category('Gás', 'expense'),
  });
  await save({ id: 1, amount: '150' as unknown as number });
  await save({ id: 1, status: 'paid' });
  expect((await entries()).records).toMatchObject([
    { amount: 150, netAmount: 150, status: 'paid', dueDate: '2026-01-05', categoryId: 1 },
  ]);
  expect(await ask('financial:deleteRecord', { id: 1 })).toEqual({ success: true });
  expect((await entries()).records).toEqual([]);
});

test('a finance category can’t be deleted while a cash register expense or an entry in the books uses it', async () => {
  const [gas, change] = [category('Gás', 'expense'), category('Troco', 'expense')];
  await save({ type: 'payable', description: 'Gás', amount: 100, dueDate: '2026-01-05', categoryId: gas });
  cashierService.addMovement({ type: 'cashout', amount: 1, categoryId: change }, 'Ana');
  const deleteCategory = (id: number) => ask('financial:deleteCategory', { id });
  expect(await deleteCategory(gas)).toMatchObject({ error: expect.stringContaining('possui lançamentos') as string });
  expect(await deleteCategory(change)).toMatchObject({ error: expect.stringContaining('em uso no caixa') as string });
  await ask('financial:deleteRecord', { id: 1 });
  expect(await deleteCategory(gas)).toEqual({ success: true });
});

test.each([
  ['financial:upsertRecord', { type: 'payable', description: 'Gás', amount: 1 }, 'Vencimento'],
  ['financial:upsertRecord', { id: 'ord_1', amount: 1 }, 'só pode ser alterado no caixa ou no pedido'],
  ['financial:deleteRecord', { id: 'cm_1' }, 'só pode ser alterado no caixa ou no pedido'],
  ['financial:deleteRecord', { id: 99 }, 'não encontrado'],
  ['financial:upsertCategory', { name: ' ' }, 'nome da categoria'],
  ['financial:upsertCategory', { id: 99, name: 'Gás' }, 'não encontrada'],
  ['financial:getRecords', { startDate: 20260101 }, 'Início do período'],
])(
  'an invalid bookkeeping request is refused: %s with %j gives an error that contains "%s"',
  async (channel, request, text) => {
    const error = expect.stringContaining(text) as string;
    expect(await ask(channel, request)).toMatchObject({ success: false, error });
  },
);

test('the income statement shows a category whose total is negative', async () => {
  const categoryId = category('Eventos', 'revenue');
  await save({ type: 'receivable', description: 'Estorno', amount: -30, dueDate: '2026-01-05', categoryId });
  const { dreData } = await entries();
  expect(dreData).toMatchObject({ revenues: [{ name: 'Eventos', total: -30 }], totalRevenues: -30, expenses: [] });
});

/** Adds a payout by iFood that contains one order. */
function addPayout(): void {
  const order = sell({
    source: 'ifood',
    paymentMethod: 'ifood_online',
    externalId: 'abc',
    externalCustomerName: 'Bia',
  });
  const fees = { commissionFeePercent: 12, onlinePaymentFeePercent: 3, anticipationFeePercent: 0 };
  financialService.processIFoodOnlineOrder(order, {
    ...fees,
    payoutPlan: '1_week',
    anticipationEnabled: false,
    anticipationDays: 0,
  });
}

test('a marketplace’s payout lists its orders with their fees', async () => {
  addPayout();
  expect(await ask('financial:getRecordItems', { recordId: 1 })).toMatchObject({
    items: [{ item: { grossAmount: 10, commissionFee: 1.2 }, orderExternalId: 'abc', orderCustomerName: 'Bia' }],
  });
  expect(await ask('financial:getRecordItems', { recordId: 'ord_1' })).toEqual({ success: true, items: [] });
});

test('deleting the record of a marketplace’s payout also deletes the list of orders that the payout covers', async () => {
  addPayout();
  expect(db.select().from(financialRecordItems).all()).toHaveLength(1);
  await ask('financial:deleteRecord', { id: 1 });
  expect(db.select().from(financialRecordItems).all()).toEqual([]);
});

const STATEMENT: StatementExport = {
  startDate: '2026-01-01',
  endDate: '',
  dreData: {
    revenues: [{ id: 1, name: 'Pão & <b>Café</b>', total: 250 }],
    expenses: [],
    totalRevenues: 1000,
    totalExpenses: 0,
  },
  totalReceivables: 1000,
  totalPayables: 2234.5,
  netBalance: -1234.5,
};

function exportStatement(startDate = STATEMENT.startDate) {
  vi.mocked(system.documentsFolder).mockResolvedValue(`${process.env.ZARNFOOD_DATA}/Área de José`);
  return ask<{ filePath: string }>('financial:exportDre', { ...STATEMENT, startDate });
}

test('an income statement is exported as an HTML page, in which special characters are escaped', async () => {
  vi.mocked(system.openPath).mockResolvedValue();
  const answer = await exportStatement();
  if (!answer.success) throw new Error(answer.error);
  expect(answer.filePath).toMatch(/Área de José.DRE_2026-01-01_a_\.html$/);
  expect(system.openPath).toHaveBeenCalledWith(answer.filePath);
  const page = readFileSync(answer.filePath, 'utf8');
  for (const text of ['01/01/2026 a -', 'Pão &amp; &lt;b&gt;Café&lt;/b&gt;', '25.0%', 'Nenhuma despesa no período']) {
    expect(page).toContain(text);
  }
  expect(page).toContain('color:#dc2626">-R$\u00a01.234,50');
});

test('an income statement is exported even if no program can open the exported file', async () => {
  vi.mocked(system.openPath).mockRejectedValueOnce(new Error('xdg-open'));
  const filePath = expect.stringContaining('DRE_2026-01-01') as string;
  expect(await exportStatement()).toEqual({ success: true, filePath, isOpen: false });
});

test.each(['31/01/2026', '../../x', '2026-01-01/../x'])(
  'an income statement isn’t exported if its start date is invalid: %s',
  async (startDate) => {
    expect(await exportStatement(startDate)).toMatchObject({ success: false });
  },
);
