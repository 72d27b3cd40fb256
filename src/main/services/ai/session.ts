import { afterCommit, db, transaction } from '@main/db';
import { announce } from '@main/events';
import { Refusal } from '@main/utils/errors';
import type { AiSession, BotState, OrderDraft } from '@shared/channels/ai';
import type { CustomerAddress } from '@shared/channels/customers';
import type { NewOrderLine } from '@shared/channels/orders';
import { aiSessions, conversations, customers, orders } from '@shared/db/schema';
import { ORDER_TYPES } from '@shared/types/values';
import { parseAddresses } from '@shared/utils/addresses';
import { isRecord, parseJson } from '@shared/utils/json';
import { eq } from 'drizzle-orm';
import { z } from 'zod';

import { destinationOf } from '../customers/addresses';
import { isOver } from '../orders/created-at';
import { asOnTheMenu } from './menu-lines';

const amount = z.number().nullish().catch(null);
const line = z
  .object({
    productId: z.int().positive().nullish().catch(null),
    productName: z.string().nullish().catch(null),
    unitPrice: amount,
    // Some stored carts have `name` and `price` instead of `productName` and `unitPrice`, so both forms are read.
    name: z.string().nullish().catch(null),
    price: amount,
    quantity: z.int().positive().catch(1),
    notes: z.string().nullish().catch(''),
    extras: z
      .array(z.object({ name: z.string(), price: amount, quantity: z.int().positive().catch(1) }))
      .nullish()
      .catch([]),
  })
  .transform(({ productId, productName, name, unitPrice, price, quantity, notes, extras }): NewOrderLine => ({
    productId: productId ?? null,
    productName: productName ?? name ?? '',
    unitPrice: unitPrice ?? price ?? 0,
    quantity,
    notes: notes ?? '',
    extras: (extras ?? []).map((extra) => ({ ...extra, price: extra.price ?? 0 })),
  }));
/** The order lines of a stored cart. Unreadable ones are left out. */
const lines = z.array(z.unknown()).transform((given) => given.flatMap((each) => line.safeParse(each).data ?? []));

/** One field of an address. It becomes a text, because the AI model may write the house number as a number. */
const addressPart = z.union([z.string(), z.number()]).transform(String).optional().catch(undefined);
export const draftAddress = z.object({
  street: addressPart,
  number: addressPart,
  complement: addressPart,
  neighborhood: addressPart,
  city: addressPart,
  zip: addressPart,
});

const orderData = z
  .object({
    orderId: z.int().positive().nullable().catch(null),
    isBegun: z.boolean().catch(false),
    items: lines.catch([]),
    orderType: z.enum(ORDER_TYPES).optional().catch(undefined),
    address: draftAddress.nullable().catch(null),
    paymentMethod: z.string().nullable().catch(null),
    changeFor: z.number().nullable().catch(null),
    subtotal: z.number().catch(0),
    deliveryFee: z.number().catch(0),
    total: z.number().catch(0),
  })
  .partial();

export interface StoredSession extends AiSession {
  id: number;
}

export function findSession(conversationId: number): StoredSession | undefined {
  const stored = db.select().from(aiSessions).where(eq(aiSessions.conversationId, conversationId)).get();
  if (!stored) return undefined;
  const [cart, state] = [readCart(parseJson(stored.cart)), readState(parseJson(stored.state))];
  const { orderData } = state;
  // If the cart's dishes were ordered already, they keep the prices of that order. Once the order is finished, the cart
  // is empty.
  if (orderData?.orderId) {
    return isOrderOver(orderData.orderId)
      ? { id: stored.id, cart: [], state: { greeted: state.greeted } }
      : { id: stored.id, cart, state };
  }
  if (orderData?.items) orderData.items = orderData.items.map(atCurrentPrice);
  if (orderData?.address) orderData.address = destinationOf(orderData.address, addressesOf(conversationId));
  return { id: stored.id, cart: cart.map(atCurrentPrice), state };
}

const addressesOf = (conversationId: number): CustomerAddress[] =>
  parseAddresses(
    db
      .select({ addresses: customers.addresses })
      .from(customers)
      .innerJoin(conversations, eq(conversations.customerId, customers.id))
      .where(eq(conversations.id, conversationId))
      .get()?.addresses,
  );

function isOrderOver(orderId: number): boolean {
  const order = db.select().from(orders).where(eq(orders.id, orderId)).get();
  return !order || isOver(order);
}

/** The line with the menu's current prices. The cart may have been filled hours ago, at other prices. */
const atCurrentPrice = (ordered: NewOrderLine): NewOrderLine => asOnTheMenu(ordered) ?? ordered;

/**
 * Returns the cart of a chat and what the AI attendant knows about the order. Both are empty if nothing is stored yet.
 */
export function getSession(conversationId: number): AiSession {
  const { cart, state } = findSession(conversationId) ?? { cart: [], state: {} };
  return { cart, state };
}

/** Returns the chat's row of the table `ai_sessions`. If there is none yet, it is created. */
export function openSession(conversationId: number): StoredSession {
  db.insert(aiSessions)
    .values({ conversationId, lastActivityAt: new Date().toISOString() })
    .onConflictDoNothing()
    .run();
  return findSession(conversationId)!;
}

export const isGreeted = (conversationId: number): boolean => findSession(conversationId)?.state.greeted === true;

export function markGreeted(conversationId: number): void {
  const { state } = openSession(conversationId);
  writeSession(conversationId, { state: { ...state, greeted: true } });
}

/** Keeps staff from ordering the cart's dishes again after the AI attendant has placed the order. */
export function refuseIfOrdered(conversationId: number): void {
  const taken = findSession(conversationId)?.state.orderData?.orderId;
  if (taken) throw new Refusal(`O atendente virtual já anotou este pedido: #${taken}`);
}

/** Stores staff's changes to the cart of a chat. Throws if the AI attendant has already placed the order. */
export function changeSession(conversationId: number, change: { cart?: unknown; state?: unknown }): void {
  // The screen may not show yet that the AI attendant has placed the order.
  refuseIfOrdered(conversationId);
  writeSession(conversationId, change);
}

export function writeSession(conversationId: number, { cart, state }: { cart?: unknown; state?: unknown }): void {
  transaction(() => {
    const session = openSession(conversationId);
    const next = {
      cart: cart === undefined ? session.cart : readCart(cart),
      state: state === undefined ? session.state : readState(state),
    };
    const isOnlyOneChanged = cart === undefined || state === undefined;
    if (isOnlyOneChanged && next.state.orderData?.items) {
      next.state = { ...next.state, orderData: { ...next.state.orderData, items: next.cart } };
    }
    db.update(aiSessions)
      .set({
        lastActivityAt: new Date().toISOString(),
        cart: JSON.stringify(next.cart),
        state: JSON.stringify(next.state),
      })
      .where(eq(aiSessions.id, session.id))
      .run();
    announceSession(conversationId);
  });
}

/** Empties the cart and forgets the order, but not that the customer was greeted. */
export function resetSession(conversationId: number): void {
  const state = JSON.stringify({ greeted: isGreeted(conversationId) });
  db.update(aiSessions).set({ cart: '[]', state }).where(eq(aiSessions.conversationId, conversationId)).run();
  announceSession(conversationId);
}

const announceSession = (conversationId: number): void =>
  afterCommit(() => announce('ai_session:updated', { conversationId }));

const readCart = (given: unknown): NewOrderLine[] => lines.catch([]).parse(given);

/**
 * Earlier versions of the program stored the order's fields beside `greeted`, and not in `orderData`. Both forms are
 * read.
 */
function readState(given: unknown): BotState {
  if (!isRecord(given)) return {};
  const { greeted, orderData: nested, ...flat } = given;
  const order = { ...flat, ...(isRecord(nested) && nested) };
  const read = Object.entries(orderData.parse(order)).filter(([key]) => Object.hasOwn(order, key));
  return {
    ...(greeted === true && { greeted }),
    ...(read.length > 0 && { orderData: Object.fromEntries(read) as Partial<OrderDraft> }),
  };
}
