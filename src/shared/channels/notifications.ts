import type { NotificationsConfig } from '../schemas/notifications';
import type { Canceller } from '../types/values';
import type { Changes } from '../utils/changes';
import type { IncomingOrderNews } from './orders';

export interface NoticeData {
  new_order: IncomingOrderNews;
  new_message: {
    /** `isAttended` is true if the AI attendant answers this chat, so that staff don't have to. */
    conversation: { id?: number; isAttended?: boolean; customerName?: string | null };
    message: { content: string };
  };
  /** The AI attendant has passed a WhatsApp chat on to the staff. */
  hand_over: { conversationId: number };
  stuck_order: { orderId: number; minutes: number };
  birthdays: { count: number };
  connection_error: { service: string; isError: boolean };
  dispute: { orderId: string; disputeId?: string };
  update_available: { version: string };
  stock_alert: { productName: string; type: string; currentStock: number; minThreshold: number };
  /**
   * An order was cancelled. `id` is the order's id in our database, or the marketplace's id if the order isn't stored.
   */
  order_cancelled: { id: number | string; displayId: string; source: string; cancelledBy: Canceller };
  item_cancelled: { orderId: number; [detail: string]: unknown };
  print_failed: { orderId: number };
  backup_failed: Record<string, never>;
  menu_differs: { marketplace?: string };
  /** An order's new status couldn't be sent to its marketplace. */
  status_unsent: { orderId: number };
  /**
   * Another of the restaurant's computers gets this marketplace's orders. `marketplace` is the name of its tab in the
   * settings, such as "iFood".
   */
  served_elsewhere: { marketplace: string };
  /**
   * A customer has ordered at a marketplace or on the web menu, but an error keeps ZarnFood from reading or storing the
   * order.
   */
  order_waiting: Record<string, never>;
  register_opened: Record<string, never>;
  /**
   * Staff must check an order before they go on with it. For example, the customer has changed it after it was printed.
   */
  order_to_check: { orderId: string };
  /** A customer wants to cancel an order, and the restaurant must answer. `id` is the marketplace's id of the order. */
  cancellation_request: { id: string; reason: string };
  order_printed: { id: string };
  /** These four kinds are for a marketplace's messages about an order, if none of the kinds above fits. */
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
    /** The name of the sound to play, or null for none. */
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
