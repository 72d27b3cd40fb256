import { customerService } from '@main/services/customer.service';
import { orderService } from '@main/services/order.service';
import { memberId, type Sender } from '@main/services/orders/order-fields';
import { tablesService } from '@main/services/tables.service';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { TableOrderRequest } from '@shared/channels/tables';
import { counterOrder } from '@shared/schemas/tables';
import type { OrderStatus } from '@shared/types/values';
import type { WaiterOrder } from '@shared/waiter-api';
import { type Context, Hono } from 'hono';
import { etag } from 'hono/etag';

import type { EventStream } from './event-stream';
import { readMenu } from './menu';
import { type Env, readBody } from './requests';
import { signatureOf } from './table-routes';

const RECENT_ORDERS = 200;

/** The HTTP routes with which waiters' phones read the menu, place and change orders, and find and add customers. */
export const orderRoutes = (events: EventStream): Hono<Env> =>
  new Hono<Env>()
    // The menu is the longest answer and rarely changes. Thanks to the ETag, an unchanged menu isn't sent again.
    .get('/menu', etag(), (c) => c.json(readMenu()))
    .get('/orders', (c) => c.json(recentOrders(c.req.query())))
    .post('/orders', async (c) => {
      const { tableNumber, bill, items, notes, requestId } = await readBody<WaiterOrder>(c);
      if (!tableNumber || !items?.length) throw new Refusal('Mesa e itens são obrigatórios');
      // If the guests have moved, ask the waiter which table gets the order. A repeated request is already stored, so
      // don't ask again.
      const movedTo = orderService.findRequest(requestId) ? undefined : tablesService.findMovedBill(tableNumber, bill);
      if (movedTo) return c.json({ movedTo });
      const order: TableOrderRequest = { tableNumber, items, notes, requestId };
      const added = tablesService.addOrder(order, senderOf(c), signatureOf(c));
      events.broadcast('order:new', { orderId: added.orderId, tableNumber });
      return c.json(added, 201);
    })
    .post('/orders/counter', async (c) => {
      const added = addCounterOrder(await readBody(c), senderOf(c));
      events.broadcast('order:new', { id: added.orderId });
      return c.json(added, 201);
    })
    .post('/orders/:id{\\d+}/status', async (c) => {
      const { status } = await readBody<{ status: OrderStatus }>(c);
      return moveOrder(c, status as OrderStatus);
    })
    .post('/orders/:id{\\d+}/serve', (c) => moveOrder(c, 'delivered'))
    .get('/customers/*', (c) => {
      const { search, phone } = c.req.query();
      const term = search || phone;
      return c.json(customerService.list({ search: term, limit: term ? 20 : 50 }).data);
    })
    .post('/customers', async (c) => {
      const { name, phone, address } = await readBody<{ name: string; phone: string; address: string }>(c);
      if (!name || !phone) throw new Refusal('Nome e telefone são obrigatórios');
      const addresses = JSON.stringify(address ? [{ id: 1, label: 'Principal', street: String(address) }] : []);
      // If the number belongs to a known customer, `register` would overwrite that customer's name, even if the waiter
      // has only mistyped the number.
      if (customerService.findByPhone(phone)) throw new Refusal('Já existe um cliente com este telefone');
      const { id } = customerService.register({ name, phone, addresses });
      return c.json({ success: true, id }, 201);
    });

const senderOf = (c: Context<Env>): Sender => ({ isOnNetwork: true, waiterId: memberId(c.get('user')) });

function moveOrder(c: Context, status: OrderStatus): Response {
  const answer = orderService.updateStatus(Number(c.req.param('id')), status);
  return answer.success ? c.json(answer) : c.json(answer, 400);
}

/** The latest orders. If only ready ones are requested, they have just the fields that a notification needs. */
function recentOrders({ status, channel }: Record<string, string>): object[] {
  const isWanted = (order: { status: string; source: string }) =>
    (!status || order.status === status) && (!channel || channel === 'all' || order.source === channel);
  if (status !== 'ready') {
    return orderService.listOrders({ limit: RECENT_ORDERS, includeDetails: true }).filter(isWanted);
  }
  return orderService
    .listOrders({ limit: RECENT_ORDERS })
    .filter(isWanted)
    .map(({ id, tableNumber, status, orderType, waiterId, createdAt }) => ({
      id,
      tableNumber,
      status,
      orderType,
      waiterId,
      createdAt,
    }));
}

function addCounterOrder(request: unknown, sender: Sender): { success: true; orderId: number } {
  const { items, ...order } = readInput(counterOrder, request);
  if (order.orderType === 'delivery' && !order.customerId) throw new Refusal('Cliente obrigatório para entrega');
  const known = orderService.findRequest(order.requestId);
  if (known) return { success: true, orderId: known.id };
  const placed = { ...order, source: 'counter', status: 'new', paymentStatus: 'pending' } as const;
  return orderService.createOrder({ order: placed, items }, sender);
}
