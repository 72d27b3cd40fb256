import { z } from 'zod';

/** What a saved record lacks is off. */
const isOn = z.boolean().catch(false);

/** What raises a notice that the user can switch off. */
const switches = z.object({
  newOrder: isOn,
  newMessage: isOn,
  stuckOrder: isOn,
  birthdays: isOn,
  connectionError: isOn,
  updateAvailable: isOn,
});
export type NotificationSwitch = keyof z.infer<typeof switches>;

export const DEFAULT_NOTIFICATIONS_CONFIG = {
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

export const notificationsConfig = z.object({
  sounds: isOn,
  /** Notices of the operating system. */
  system: isOn,
  /** Percent. */
  volume: z.number().catch(DEFAULT_NOTIFICATIONS_CONFIG.volume),
  events: switches.catch(DEFAULT_NOTIFICATIONS_CONFIG.events),
});
export type NotificationsConfig = z.infer<typeof notificationsConfig>;
