import type { NotificationKind } from '@shared/channels/notifications';
import { create } from 'zustand';

const MAX_NOTIFICATIONS = 50;
let lastId = 0;

export interface InAppNotification {
  id: string;
  type: NotificationKind | 'table_bill' | 'table_waiter';
  title: string;
  description?: string;
  /** The payload of the event that caused the notification. */
  data?: unknown;
  /** When the notification arrived, in milliseconds since 1970. */
  timestamp: number;
  read: boolean;
}

interface NotificationState {
  /** The latest notifications, the newest first. */
  notifications: InAppNotification[];
  /** Adds a notification and returns its id. If `replacedId` is given, the notification with that id is removed. */
  addNotification: (notification: Omit<InAppNotification, 'id' | 'timestamp' | 'read'>, replacedId?: string) => string;
  markAllAsRead: () => void;
  clearAll: () => void;
  unreadCount: () => number;
}

/** The notifications in the list under the bell in the header. They are lost when the window is closed. */
export const useNotificationStore = create<NotificationState>()((set, get) => ({
  notifications: [],
  addNotification: (notification, replacedId) => {
    const added = { ...notification, id: String(++lastId), timestamp: Date.now(), read: false };
    const others = get().notifications.filter(({ id }) => id !== replacedId);
    set({ notifications: [added, ...others].slice(0, MAX_NOTIFICATIONS) });
    return added.id;
  },
  markAllAsRead: () =>
    set(({ notifications }) => ({ notifications: notifications.map((n) => ({ ...n, read: true })) })),
  clearAll: () => set({ notifications: [] }),
  unreadCount: () => get().notifications.filter(({ read }) => !read).length,
}));
