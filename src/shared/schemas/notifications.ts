import { z } from 'zod';

/** A switch. It is off if it is missing in the stored settings. */
const isOn = z.boolean().catch(false);

/** Which events cause a notification. */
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
  /** True if notifications are also shown by the operating system, outside of ZarnFood's window. */
  system: isOn,
  /** The volume of the sounds, from 0 to 100. */
  volume: z.number().catch(DEFAULT_NOTIFICATIONS_CONFIG.volume),
  events: switches.catch(DEFAULT_NOTIFICATIONS_CONFIG.events),
});
export type NotificationsConfig = z.infer<typeof notificationsConfig>;
