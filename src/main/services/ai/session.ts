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
    // The chat's counter has names of its own for these two.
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
/** What can't be read is no line. */
const lines = z.array(z.unknown()).transform((given) => given.flatMap((each) => line.safeParse(each).data ?? []));

/** A house's number may come as a number. */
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
  // What was ordered stays as it was ordered, until the next order begins.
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

/** A cart may have been filled hours ago: the customer is told, and pays, what the menu says now. */
const atCurrentPrice = (ordered: NewOrderLine): NewOrderLine => asOnTheMenu(ordered) ?? ordered;

/** As the screens see it: a conversation without one has an empty one. */
export function getSession(conversationId: number): AiSession {
  const { cart, state } = findSession(conversationId) ?? { cart: [], state: {} };
  return { cart, state };
}

/** The conversation's own, begun now if it has none. */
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

/** A chat's cart is the attendant's too, who may have been quicker: the same dishes aren't sold twice. */
export function refuseIfOrdered(conversationId: number): void {
  const taken = findSession(conversationId)?.state.orderData?.orderId;
  if (taken) throw new Refusal(`O atendente virtual já anotou este pedido: #${taken}`);
}

/** What a screen changes, which may not show yet what the attendant has done. */
export function changeSession(conversationId: number, change: { cart?: unknown; state?: unknown }): void {
  refuseIfOrdered(conversationId);
  writeSession(conversationId, change);
}

/** Replaces the whole cart or the whole state; what isn't given stays. */
export function writeSession(conversationId: number, { cart, state }: { cart?: unknown; state?: unknown }): void {
  transaction(() => {
    const session = openSession(conversationId);
    const next = {
      cart: cart === undefined ? session.cart : readCart(cart),
      state: state === undefined ? session.state : readState(state),
    };
    if ((cart === undefined || state === undefined) && next.state.orderData?.items) {
      // The attendant goes by these: what a person puts into the cart must not be forgotten.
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

/** Forgets all but that the customer was greeted. */
export function resetSession(conversationId: number): void {
  const state = JSON.stringify({ greeted: isGreeted(conversationId) });
  db.update(aiSessions).set({ cart: '[]', state }).where(eq(aiSessions.conversationId, conversationId)).run();
  announceSession(conversationId);
}

const announceSession = (conversationId: number): void =>
  afterCommit(() => announce('ai_session:updated', { conversationId }));

const readCart = (given: unknown): NewOrderLine[] => lines.catch([]).parse(given);

/** Earlier versions kept the order's fields beside `greeted`. */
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
