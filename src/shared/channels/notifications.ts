/** What raises a notice that the user can switch off. */
export const NOTIFICATION_SWITCHES = [
  'newOrder',
  'newMessage',
  'stuckOrder',
  'birthdays',
  'connectionError',
  'updateAvailable',
] as const;
export type NotificationSwitch = (typeof NOTIFICATION_SWITCHES)[number];

export interface NotificationsConfig {
  sounds: boolean;
  /** Notices of the operating system. */
  system: boolean;
  /** Percent. */
  volume: number;
  events: Record<NotificationSwitch, boolean>;
}

export const DEFAULT_NOTIFICATIONS_CONFIG: NotificationsConfig = {
  sounds: true,
  system: true,
  volume: 80,
  events: {
    newOrder: true,
    newMessage: true,
    stuckOrder: true,
    birthdays: true,
    connectionError: true,
    updateAvailable: true,
  },
};

/** What each kind of notice tells the screens. */
export interface NoticeData {
  new_order: { id: number | string; source: string; total: number };
  new_message: {
    conversation: { id?: number; status?: string; customerName?: string | null };
    message: { content: string };
  };
  stuck_order: { orderId: number; minutes: number };
  birthdays: { count: number };
  connection_error: { service: string; isError: boolean };
  dispute: { orderId: string; disputeId?: string };
  update_available: { version: string };
  stock_alert: { productName: string; type: string; currentStock: number; minThreshold: number };
  order_cancelled: { id: number; displayId: string; source: string; cancelledBy: 'platform' | 'restaurant' };
  item_cancelled: { orderId: number; [detail: string]: unknown };
  print_failed: { orderId: number };
  /** The marketplace doesn't know how far an order of its own is. */
  status_unsent: { orderId: number };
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
  'notifications:updateConfig': (config: NotificationsConfig) => { success: true } | { success: false; error: string };
  'notification:test': (type: 'new_order' | 'new_message') => { success: true };
}

export interface NotificationsEvents {
  'notification:new': Notice;
  'notifications_config:updated': NotificationsConfig;
}
