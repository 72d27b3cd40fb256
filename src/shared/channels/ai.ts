import type { SettingInput, SettingsNamed } from '../settings';
import type { Outcome } from '../types/outcome';
import type { OrderType } from '../types/values';
import type { CustomerAddress } from './customers';
import type { NewOrderLine } from './orders';

/** What the screens set for the whole hub, by its settings key. */
export type Configuration = SettingsNamed<'ai' | 'zarnzap' | 'global'>;
/** Keys that aren't given stay as they are. */
export type ConfigurationChanges = { [Key in keyof Configuration]?: SettingInput<Key> };

/** The order that a conversation is about, as far as it is known. */
export interface OrderDraft {
  /** There once the attendant has placed the order: until it leaves the session, the chat's counter only shows it. */
  orderId: number | null;
  /** Its customer has said something of it, and not only asked how the last one is getting on. */
  isBegun?: boolean;
  items: NewOrderLine[];
  orderType: OrderType;
  address: CustomerAddress | null;
  /** A code such as `cash`, or words that no code fits. */
  paymentMethod: string | null;
  /** The note that the customer hands over. */
  changeFor: number | null;
  subtotal: number;
  deliveryFee: number;
  total: number;
}

export interface BotState {
  /** The customer has had the greeting and the menu. */
  greeted?: boolean;
  orderData?: Partial<OrderDraft>;
}

/** What the attendant has understood of a conversation so far. */
export interface AiSession {
  cart: NewOrderLine[];
  state: BotState;
}

/** One line of the simulator's chat. */
export interface ChatLine {
  role: 'user' | 'assistant';
  content: string;
}

export interface AiChannels {
  'ai:getConfig': () => Configuration;
  'ai:updateConfig': (changes: ConfigurationChanges) => Outcome;
  /** The same under its other name. */
  'ai:saveConfig': (changes: ConfigurationChanges) => Outcome;

  /** Empty when the conversation has none. */
  'ai:sessionGet': (conversationId: number) => AiSession;
  /** Replaces the whole cart or the whole state. What isn't given stays as it is. */
  'ai:sessionUpdate': (change: { conversationId: number } & Partial<AiSession>) => { success: true };
  'ai:sessionClear': (conversationId: number) => { success: true };

  /** Lets the user of a window choose photos; the paths are those of all photos then, in the order of sending. */
  'ai:uploadMenuImages': () => Outcome<{ paths: string[] }> | { success: false; canceled: true };
  'ai:deleteMenuImage': (path: string) => Outcome<{ paths: string[] }>;
  /** Answers once every photo was sent. */
  'ai:sendMenu': (request: { conversationId: number; phone?: string }) => Outcome;

  /** Asks the attendant without a customer: nothing is kept or sent. A failure is told in the answer. */
  'ai:simulate': (chat: { message: string; history: ChatLine[] }) => { content: string };
}

export interface AiEvents {
  /** One for each key that was written. */
  'settings:updated': { key: string; value: unknown };
  'ai_session:updated': { conversationId: number };
}
