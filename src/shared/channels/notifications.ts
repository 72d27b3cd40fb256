import type { NotificationsConfig } from '../schemas/notifications';
import type { Canceller } from '../types/values';
import type { Changes } from '../utils/changes';
import type { IncomingOrderNews } from './orders';

/** What each kind of notice tells the screens. */
export interface NoticeData {
  new_order: IncomingOrderNews;
  new_message: {
    /** `isAttended`: the attendant answers there. */
    conversation: { id?: number; isAttended?: boolean; customerName?: string | null };
    message: { content: string };
  };
  /** A customer at WhatsApp needs a person. */
  hand_over: { conversationId: number };
  stuck_order: { orderId: number; minutes: number };
  birthdays: { count: number };
  connection_error: { service: string; isError: boolean };
  dispute: { orderId: string; disputeId?: string };
  update_available: { version: string };
  stock_alert: { productName: string; type: string; currentStock: number; minThreshold: number };
  /** Of an order that isn't here, `id` is the marketplace's. */
  order_cancelled: { id: number | string; displayId: string; source: string; cancelledBy: Canceller };
  item_cancelled: { orderId: number; [detail: string]: unknown };
  print_failed: { orderId: number };
  backup_failed: Record<string, never>;
  /** Dishes here and there that don't fit together. `marketplace`, whose tab settles it, as below. */
  menu_differs: { marketplace?: string };
  /** The marketplace doesn't know how far an order of its own is. */
  status_unsent: { orderId: number };
  /** `marketplace` as its tab in the settings is called. */
  served_elsewhere: { marketplace: string };
  /** Somebody ordered outside, and the order can't be taken in yet. */
  order_waiting: Record<string, never>;
  register_opened: Record<string, never>;
  /** An order that isn't as people here took it to be: somebody must look before it goes on. */
  order_to_check: { orderId: string };
  /** The customer wants the order called off: the restaurant must answer. `id` is the marketplace's, as below. */
  cancellation_request: { id: string; reason: string };
  order_printed: { id: string };
  /** What else a marketplace tells of one of its orders. */
  success: { orderId: string };
  info: { orderId: string };
  warning: { orderId: string };
  error: { orderId: string };
}
export type NotificationKind = keyof NoticeData;

export type Notice = {
  [Kind in NotificationKind]: {
    type: Kind;
    title?: string;
    message?: string;
    data: NoticeData[Kind];
    /** The name of the sound to play; null is silence. */
    sound: string | null;
  };
}[NotificationKind];

export interface NotificationsChannels {
  'notifications:getConfig': () => NotificationsConfig;
  'notifications:updateConfig': (
    changes: Changes<NotificationsConfig>,
  ) => { success: true } | { success: false; error: string };
  'notification:test': (type: 'new_order' | 'new_message') => { success: true };
}

export interface NotificationsEvents {
  'notification:new': Notice;
  'notifications_config:updated': NotificationsConfig;
}
