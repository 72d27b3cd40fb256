import type { NotificationKind } from '@shared/channels/notifications';
import { create } from 'zustand';

const KEPT = 50;
let lastId = 0;

export interface InAppNotification {
  id: string;
  type: NotificationKind | 'table_bill' | 'table_waiter';
  title: string;
  description?: string;
  /** What the event said. */
  data?: unknown;
  /** Milliseconds since 1970. */
  timestamp: number;
  read: boolean;
}

interface NotificationState {
  /** The newest first. */
  notifications: InAppNotification[];
  /** Returns its id, by which a later one can take its place. */
  addNotification: (notification: Omit<InAppNotification, 'id' | 'timestamp' | 'read'>, replacedId?: string) => string;
  markAllAsRead: () => void;
  clearAll: () => void;
  unreadCount: () => number;
}

/** What the bell in the header lists, until the window is closed. */
export const useNotificationStore = create<NotificationState>()((set, get) => ({
  notifications: [],
  addNotification: (notification, replacedId) => {
    const added = { ...notification, id: String(++lastId), timestamp: Date.now(), read: false };
    const others = get().notifications.filter(({ id }) => id !== replacedId);
    set({ notifications: [added, ...others].slice(0, KEPT) });
    return added.id;
  },
  markAllAsRead: () =>
    set(({ notifications }) => ({ notifications: notifications.map((n) => ({ ...n, read: true })) })),
  clearAll: () => set({ notifications: [] }),
  unreadCount: () => get().notifications.filter(({ read }) => !read).length,
}));
