import type { SettingInput, SettingsNamed } from '../settings';
import type { Outcome } from '../types/outcome';
import type { OrderType } from '../types/values';
import type { CustomerAddress } from './customers';
import type { NewOrderLine } from './orders';

/**
 * The settings whose keys begin with `ai_`, `zarnzap_` or `global_`. They concern the AI attendant, WhatsApp, and the
 * automatic confirming and printing of orders.
 */
export type Configuration = SettingsNamed<'ai' | 'zarnzap' | 'global'>;
/** New values for some settings. Settings that are left out keep their value. */
export type ConfigurationChanges = { [Key in keyof Configuration]?: SettingInput<Key> };

/** The order that the AI attendant is taking in a chat, as far as the customer has described it. */
export interface OrderDraft {
  /** The order that the AI attendant has placed, or null. Once there is one, staff can't change the cart. */
  orderId: number | null;
  /** True once the customer has begun to describe a new order. Questions about an earlier order don't count. */
  isBegun?: boolean;
  items: NewOrderLine[];
  orderType: OrderType;
  address: CustomerAddress | null;
  /** A code such as `cash`, or the customer's own words if no code fits. */
  paymentMethod: string | null;
  /** The cash that the customer will hand over, in reais. Null if no change is needed. */
  changeFor: number | null;
  subtotal: number;
  deliveryFee: number;
  total: number;
}

export interface BotState {
  /** True once the customer has been sent the greeting and the menu. */
  greeted?: boolean;
  orderData?: Partial<OrderDraft>;
}

/** What the AI attendant remembers of a chat. */
export interface AiSession {
  /**
   * The dishes chosen in this chat, for the screens to show. The AI attendant itself uses the same dishes in
   * `state.orderData.items`.
   */
  cart: NewOrderLine[];
  state: BotState;
}

/** One message of a chat with the AI attendant: a customer's chat, or the simulator where staff try out its answers. */
export interface ChatLine {
  role: 'user' | 'assistant';
  content: string;
}

export interface AiChannels {
  'ai:getConfig': () => Configuration;
  'ai:updateConfig': (changes: ConfigurationChanges) => Outcome;
  /** Deprecated. Use `ai:updateConfig`, it does the same. */
  'ai:saveConfig': (changes: ConfigurationChanges) => Outcome;

  /** Returns an empty cart and an empty state if nothing is stored for this chat yet. */
  'ai:sessionGet': (conversationId: number) => AiSession;
  /** Replaces the stored cart, the stored state, or both. If one of them is left out, the stored one stays. */
  'ai:sessionUpdate': (change: { conversationId: number } & Partial<AiSession>) => { success: true };
  'ai:sessionClear': (conversationId: number) => { success: true };

  /** Opens a dialog to add photos of the menu. `paths` also contains the earlier photos. */
  'ai:uploadMenuImages': () => Outcome<{ paths: string[] }> | { success: false; canceled: true };
  'ai:deleteMenuImage': (path: string) => Outcome<{ paths: string[] }>;
  /** Sends the photos of the menu to the chat's customer. Resolves when all of them are sent. `phone` is ignored. */
  'ai:sendMenu': (request: { conversationId: number; phone?: string }) => Outcome;

  /**
   * Asks the AI attendant for an answer in the simulator. Nothing is stored or sent. If the attendant fails, `content`
   * says why.
   */
  'ai:simulate': (chat: { message: string; history: ChatLine[] }) => { content: string };
}

export interface AiEvents {
  /** Sent once for each setting that was changed. */
  'settings:updated': { key: string; value: unknown };
  'ai_session:updated': { conversationId: number };
}
