import { aiSessions, conversations, customers, messages } from '@shared/db/schema';
import { and, eq } from 'drizzle-orm';
import { afterAll, afterEach, beforeEach, expect, vi } from 'vitest';

import { startCentralServer } from '../peers/central-server';
import { startWhatsApp } from '../peers/whatsapp';

/**
 * The stand-ins for WhatsApp and the AI model. In files that import this module, each test starts with a new restaurant
 * that is connected to both.
 */
export const whatsapp = await startWhatsApp();
export const central = await startCentralServer({ accounts: [{ token: 'token' }] });
process.env.ZARNFOOD_WHATSAPP_URL = whatsapp.url;
process.env.ZARNFOOD_CENTRAL_URL = central.url;

// Imported only now, because these modules read the addresses above when they are loaded.
const { db } = await import('@main/db');
const { writeSetting } = await import('@main/db/settings');
const { restaurantService } = await import('@main/services/restaurant.service');
const { zarnZapService } = await import('@main/services/zarnzap.service');
const { openForSales } = await import('./selling');

export let restaurant: Awaited<ReturnType<typeof openForSales>>;
/** The customer's phone number. Each test uses a new one, because the stand-in for WhatsApp keeps all chats. */
export let phone = '5511987654321';

beforeEach(async () => {
  restaurant = await openForSales();
  restaurantService.update({ name: 'Cantina', aiEnabled: true, deliveryFee: 6 });
  writeSetting('license_data', { token: 'token', slug: 'cantina' });
  phone = String(Number(phone) + 1);
  zarnZapService.start();
  await isStatus('CONNECTED');
});
// Waits for late answers. Otherwise they would be stored in the next test's database, in which chats have the same ids.
afterEach(() => isQuiet());
afterAll(() => Promise.all([whatsapp.close(), central.close()]));

export const heard = (from = phone) =>
  whatsapp.chatOf(from).flatMap((message) => (message.from === 'restaurant' ? message.text : []));
export const chat = (from = phone) => {
  const customer = db.select().from(customers).where(eq(customers.phone, from)).get()!;
  return db.select().from(conversations).where(eq(conversations.customerId, customer.id)).get()!;
};
export const isStatus = (status: string) =>
  vi.waitFor(() => expect(zarnZapService.getSessionStatus()).toBe(status), 5000);
export const stored = () => db.select().from(messages).all();
/** Waits until the AI attendant has answered all messages that are for it. */
export const isQuiet = () =>
  vi.waitFor(() => {
    const waiting = db
      .select({ text: messages.content })
      .from(messages)
      .innerJoin(conversations, eq(conversations.id, messages.conversationId))
      .where(and(eq(messages.awaitsAnswer, true), eq(messages.isForStaff, false), eq(conversations.status, 'bot')));
    expect(waiting.all()).toEqual([]);
  }, 5000);

export const hoursAgo = (hours: number) => new Date(Date.now() - hours * 60 * 60_000).toISOString();

export function letHoursPass(hours: number): void {
  const then = hoursAgo(hours);
  db.update(conversations).set({ lastMessageAt: then }).run();
  db.update(aiSessions).set({ lastActivityAt: then }).run();
  db.update(messages).set({ sentAt: then }).run();
}

/** Sets the AI model's next replies. */
export function answerWith(reply: object, times = 1): void {
  const response = { text: JSON.stringify({ message: 'Certo!', ...reply }) };
  central.behave('/api/ai/chat', { status: 200, body: { success: true, response } }, times);
}

export async function greet(from = phone, name = 'Bia'): Promise<number> {
  whatsapp.write(from, { text: 'Oi', name });
  await vi.waitFor(() => expect(heard(from)).toHaveLength(2), 5000);
  await isQuiet();
  return chat(from).id;
}

/** Sends a message from the customer and waits for the answer. */
export async function say(text: string): Promise<string | undefined> {
  const before = heard().length;
  whatsapp.write(phone, { text });
  await vi.waitFor(() => expect(heard().length).toBeGreaterThan(before), 5000);
  await isQuiet();
  return heard().at(-1);
}
