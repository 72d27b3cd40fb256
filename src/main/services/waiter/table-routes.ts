/*
 * Turns HTTP requests from waiters' phones into calls to the tables service and answers in JSON.
 * Values that a request must not choose for itself, such as the waiter's name, are taken from the
 * session and written over those in the body. Paying items, cancelling an item and printing the
 * pre-bill go through `answerBill`, which reports a failure in the JSON answer. In the other
 * routes, `close-bill` included, an error leaves the handler and is left to the app that mounts
 * these routes.
 */
import { once } from '@main/db/once';
import { announce } from '@main/events';
import { attempt } from '@main/ipc/attempt';
import { cashierService } from '@main/services/cashier.service';
import { restaurantService } from '@main/services/restaurant.service';
import { tablesService } from '@main/services/tables.service';
import { Refusal } from '@main/utils/errors';
import type { CancelItemRequest, CloseBillRequest, PayItemsRequest, PreBillRequest } from '@shared/channels/tables';
import { sumMoney } from '@shared/utils/money';
import type { WaiterPayment, WaiterTableDetails } from '@shared/waiter-api';
import { type Context, Hono } from 'hono';

import { type Env, readBody } from './requests';

const DONE = { success: true } as const;

/** The routes by which waiters' phones read and change tables and their bills. */
export const tableRoutes = new Hono<Env>()
  .get('/tables', (c) => c.json(tablesService.list()))
  .get('/tables/:number{\\d+}', (c) => {
    const table = tablesService.findByNumber(numberOf(c));
    if (!table) return c.json({ error: 'Mesa não encontrada' }, 404);
    // `toReversed` makes a copy, so the service's own array keeps its order. The `/orders` route
    // below sends that order unreversed.
    const orders = tablesService.openOrdersOf(table.number).toReversed();
    // The computed fields follow the spread, so they win over fields of the same name in `table`.
    // Without cash control, the register is never reported as closed.
    const details: WaiterTableDetails = {
      ...table,
      orders,
      totalAmount: sumMoney(orders.map(({ total }) => total)),
      serviceFeePercent: restaurantService.get()?.serviceFeePercent ?? 0,
      isRegisterClosed: cashierService.isCashControlEnabled() && !cashierService.getCurrentSession(),
    };
    return c.json(details);
  })
  .get('/tables/:number{\\d+}/orders', (c) => c.json(tablesService.openOrdersOf(numberOf(c))))
  .post('/tables/:number{\\d+}/release', (c) => {
    tablesService.release(numberOf(c));
    return c.json(DONE);
  })
  .post('/tables/:number{\\d+}/bill-request', (c) => {
    // Nothing is stored here: the request exists only as this event.
    announce('comanda:bill_request', { tableNumber: numberOf(c), waiterName: c.get('user').name });
    return c.json(DONE);
  })
  .post('/tables/:number{\\d+}/close-bill', async (c) => {
    // `requestId` identifies the request and isn't part of the payment, so it is split off before
    // the rest goes to `closeBill`.
    const { requestId, ...payment } = await readBody<WaiterPayment>(c);
    once(requestId, () => {
      // Checked inside the callback because, ahead of `once`, a repeat of a request that has
      // already closed the bill would find no open orders and be refused.
      if (tablesService.openOrdersOf(numberOf(c)).length === 0) throw new Refusal('Nenhum pedido pendente');
      tablesService.closeBill({ ...payment, tableNumber: numberOf(c) } as CloseBillRequest);
    });
    return c.json(DONE);
  })
  .post('/tables/:number{\\d+}/pay-items', async (c) => {
    const payment = await readBody<PayItemsRequest>(c);
    // The path's table number and the session's name come after the spread, so they replace
    // whatever the body says.
    const request = { ...payment, tableNumber: numberOf(c), userName: signatureOf(c) } as PayItemsRequest;
    return answerBill(c, () => tablesService.payItems(request));
  })
  .post('/tables/:number{\\d+}/cancel-item', async (c) => {
    const item = await readBody<CancelItemRequest>(c);
    const request = { ...item, userName: signatureOf(c) } as CancelItemRequest;
    return answerBill(c, () => tablesService.returnItem(request));
  })
  .post('/tables/:number{\\d+}/print-preconta', async (c) => {
    const bill = await readBody<PreBillRequest>(c);
    return answerBill(c, () => tablesService.printPreBill({ ...bill, tableNumber: numberOf(c) }));
  });

/** Phone apps expect the HTTP status 500 if a request about a table's bill is refused. */
async function answerBill(c: Context, action: () => object | void | Promise<void>): Promise<Response> {
  // The action is passed as a function so that it runs inside `attempt`. The body is read before
  // that, so an error while reading it doesn't become an answer here.
  const answer = await attempt('ZarnComanda', 'Erro na conta da mesa', action);
  return c.json(answer, answer.success ? 200 : 500);
}

/**
 * The routes' pattern `\d+` admits digits only, so this can't give NaN or a negative number. Use
 * it only in routes with that pattern.
 */
const numberOf = (c: Context): number => Number(c.req.param('number'));

/** The waiter's name as the audit log shows it. It comes from the session, not from the request. */
export const signatureOf = (c: Context<Env>): string => `Garçom: ${c.get('user').name}`;
