import { db } from '@main/db';
import { readSetting } from '@main/db/settings';
import { restaurantService } from '@main/services/restaurant.service';
import type { BotState, ChatLine } from '@shared/channels/ai';
import type { CustomerAddress } from '@shared/channels/customers';
import type { NewOrderLine, OrderDetails } from '@shared/channels/orders';
import { messages, orders } from '@shared/db/schema';
import type { Customer, Restaurant } from '@shared/types/records';
import type { OrderStatus } from '@shared/types/values';
import { parseAddresses } from '@shared/utils/addresses';
import { and, desc, eq, or } from 'drizzle-orm';

import { orderService } from '../order.service';
import { isOver } from '../orders/created-at';
import { findChat } from '../whatsapp/chats';
import { menuText } from './menu-text';
import { isOpenAt, readHours, scheduleText } from './opening-hours';
import { findSession } from './session';

export interface ActiveOrder extends OrderDetails {
  /**
   * True if the AI attendant may change the order: the attendant placed it, it isn't paid, and the food isn't ready
   * yet.
   */
  isEditable: boolean;
}

/** Everything that the AI model is told before it answers a customer. */
export interface AiContext {
  restaurant: Restaurant | undefined;
  aiBotName: string;
  aiBotPersonalities: string[];
  aiBotDescription: string;
  menu: string;
  isOpen: boolean;
  openingHoursSchedule: string;
  history: ChatLine[];
  customer: Customer | null;
  cart: NewOrderLine[];
  isFirstContact: boolean;
  customerAddresses: CustomerAddress[];
  activeOrder: ActiveOrder | null;
  /**
   * WhatsApp's id of the first message to answer. It is stored with the order, so that no second order is placed if the
   * message is answered again after a power cut.
   */
  requestId: string | null;
  sessionState: BotState;
}

export const DEFAULT_BOT_NAME = 'Atendente Virtual';

/**
 * Reads the data for the AI model from the database. `toAnswer` are the ids of the messages that the model must answer.
 */
export function buildContext(conversationId?: number, toAnswer: number[] = []): AiContext {
  const restaurant = restaurantService.get();
  const hours = readHours(restaurant?.openingHours);
  const chat = conversationId === undefined ? undefined : findChat(conversationId);
  const session = conversationId === undefined ? undefined : findSession(conversationId);
  const customer = chat?.customer ?? null;
  return {
    restaurant,
    aiBotName: readSetting('ai_bot_name') || DEFAULT_BOT_NAME,
    aiBotPersonalities: readSetting('ai_bot_personalities'),
    aiBotDescription: readSetting('ai_bot_description'),
    menu: menuText(),
    isOpen: isOpenAt(hours, new Date()),
    openingHoursSchedule: scheduleText(hours),
    history: conversationId === undefined ? [] : readHistory(conversationId),
    customer,
    cart: session?.cart ?? [],
    isFirstContact: !customer?.totalOrders,
    customerAddresses: parseAddresses(customer?.addresses),
    activeOrder: customer && findActiveOrder(customer.id),
    requestId: requestIdOf(toAnswer),
    sessionState: session?.state ?? {},
  };
}

const requestIdOf = ([first]: number[]): string | null =>
  (first && db.select({ id: messages.externalId }).from(messages).where(eq(messages.id, first)).get()?.id) || null;

const EDITABLE: OrderStatus[] = ['new', 'confirmed', 'preparing'];

/** The customer's latest order, from any platform. Null if it is finished, or if there is none. */
export function findActiveOrder(customerId: number): ActiveOrder | null {
  const latest = db
    .select({ id: orders.id })
    .from(orders)
    .where(and(eq(orders.customerId, customerId), eq(orders.isBillPayment, false)))
    .orderBy(desc(orders.id))
    .limit(1)
    .get();
  const order = latest && orderService.getOrder(latest.id);
  if (!order || isOver(order)) return null;
  return { ...order, isEditable: order.isAi && order.paymentStatus !== 'paid' && EDITABLE.includes(order.status) };
}

/** How many of the chat's messages the AI model sees. */
export const HISTORY_LENGTH = 15;
const LONGEST_ANSWER = 300;
const KEPT_OF_LONG_ANSWER = 250;

/** Put before messages that staff may have answered on the restaurant's phone while the AI attendant was off. */
const WHILE_OFF =
  '[Escrito com o atendente virtual desligado. A equipe pode já ter respondido por outro meio: pergunte antes de anotar algo daqui.]';

function readHistory(conversationId: number): ChatLine[] {
  const isUnreadByStaff = and(eq(messages.isForStaff, true), eq(messages.isReadByStaff, false));
  const latest = db
    .select()
    .from(messages)
    .where(and(eq(messages.conversationId, conversationId), or(eq(messages.awaitsAnswer, false), isUnreadByStaff)))
    .orderBy(desc(messages.id))
    .limit(HISTORY_LENGTH)
    .all();
  const history: ChatLine[] = [];
  for (const { direction, content: text, sentBy, isForStaff, isReadByStaff } of latest.toReversed()) {
    // Automatic messages about an order's status are left out: the model is told the current status anyway.
    if (sentBy === 'system') continue;
    const content = isForStaff && !isReadByStaff ? `${WHILE_OFF}\n${text}` : text;
    const line: ChatLine =
      direction === 'in' ? { role: 'user', content } : { role: 'assistant', content: shorten(content) };
    const last = history.at(-1);
    if (line.role === 'assistant' && last?.role === 'assistant' && last.content === line.content) continue;
    history.push(line);
  }
  return history;
}

const shorten = (answer: string): string =>
  answer.length > LONGEST_ANSWER ? `${answer.slice(0, KEPT_OF_LONG_ANSWER)}... [resumido]` : answer;
