import { z } from 'zod';

import { PRINTER_MODES } from './channels/printer';
import { cashReportConfig, DEFAULT_CASH_REPORT_CONFIG } from './schemas/cash';
import { cloudAccount, unsentChange } from './schemas/cloud-account';
import { storedDeliveryFeeConfig } from './schemas/delivery-fees';
import { DEFAULT_NOTIFICATIONS_CONFIG, notificationsConfig } from './schemas/notifications';
import type { PrinterConfig } from './schemas/printer';
import type { Category, Product } from './types/records';
import { ORDER_STATUSES } from './types/values';
import { isRecord } from './utils/json';

/** Declares a setting: the schema of its stored value, and the default that is used if no valid value is stored. */
const setting = <Schema extends z.ZodType, Default extends z.output<Schema> | undefined>(
  schema: Schema,
  byDefault: Default,
) => ({ schema, byDefault, isPlainText: false });

/** Declares a setting whose text is stored as it is. All other settings are stored as JSON. */
const plainText = <Schema extends z.ZodType<string>, Default extends z.output<Schema> | undefined>(
  schema: Schema,
  byDefault: Default,
) => ({ schema, byDefault, isPlainText: true });

/** True or false. Earlier versions stored the texts 'true' and 'false'. */
const onOff = z.boolean().or(z.enum(['true', 'false']).transform((word) => word === 'true'));

/** Which orders print their receipt automatically. A stored `true` counts as 'all', and `false` as 'none'. */
const receiptPrinting = z.enum(['none', 'delivery', 'all']).or(onOff.transform((on) => (on ? 'all' : 'none')));

const copies = z.coerce.number().int().positive();

const optionsOnlyAtIfood = z.record(z.string(), z.number().nullable());

/** The data that ZarnFood keeps about the restaurant's store at a marketplace after the store was disconnected. */
const formerStore = z.object({
  merchantId: z.string().nullable(),
  settings: z.record(z.string(), z.unknown()),
  /** When ZarnFood's menu was last uploaded to the store. */
  lastSyncAt: z.string().nullable().default(null),
  /** True if the connection was lost, false if staff disconnected the store. */
  isLost: z.boolean(),
  /**
   * The new statuses of orders that changed while the store was disconnected. They are sent when staff connect the same
   * store again.
   */
  missedSteps: z.array(z.object({ externalId: z.string(), status: z.enum(ORDER_STATUSES) })).default([]),
});

/** How many days backups or logs are kept. An invalid value becomes NaN, and then nothing is deleted. */
const daysToKeep = z.number().nonnegative().catch(Number.NaN);

/** A printer's settings. Any field may be missing: the code that prints has a default for each. */
const printerConfig = z.custom<PrinterConfig>(isRecord);

/** All settings that are stored in the table `settings`. To add one, add a line to this list. */
export const SETTINGS = {
  global_auto_confirm: setting(onOff, false),
  global_auto_print: setting(receiptPrinting, 'none'),
  /** What `global_auto_print` was before it was switched off. Switching it on again restores this value. */
  last_receipt_printing: setting(z.enum(['delivery', 'all']), 'all'),
  global_auto_print_kitchen: setting(onOff, false),
  global_delivery_print_copies: setting(copies, 1),
  printer_mode: plainText(z.enum(PRINTER_MODES), 'single'),
  printer_config: setting(printerConfig, undefined),
  printer_kitchen_config: setting(printerConfig, undefined),
  notifications_config: setting(notificationsConfig, DEFAULT_NOTIFICATIONS_CONFIG),
  kitchen_alert_minutes: setting(z.number().positive(), 20),

  comanda_active: setting(onOff, false),

  cash_blind_mode: setting(onOff, true),
  cash_report_config: setting(cashReportConfig, DEFAULT_CASH_REPORT_CONFIG),

  stock_enabled: setting(onOff, false),
  stock_block_negative: setting(onOff, false),
  stock_allow_negative: setting(onOff, true),
  stock_auto_disable: setting(onOff, true),
  stock_auto_enable: setting(onOff, true),
  stock_alert_notification: setting(onOff, true),
  stock_cost_method: setting(z.enum(['weighted_avg', 'last_cost']), 'weighted_avg'),

  digital_menu_paused: setting(onOff, false),
  digital_menu_sync_pending: setting(onOff, false),
  /** When the web menu's server last answered, in milliseconds since 1970. */
  digital_menu_answered_at: setting(z.number().optional(), undefined),
  digital_menu_waiting_orders: setting(z.record(z.string(), z.number()), {}),
  digital_menu_coupons: setting(z.array(z.unknown()), []),
  digital_menu_notifications: setting(z.array(z.unknown()), []),
  digital_menu_delivery_config: setting(storedDeliveryFeeConfig, undefined),

  license_data: setting(cloudAccount, undefined),
  cloud_unsent_changes: setting(z.record(z.string(), unsentChange), {}),
  saved_email: plainText(z.string(), undefined),
  saved_password_encrypted: plainText(z.string(), undefined),

  /** Data of disconnected stores that must still be deleted at the central server, as URL paths. */
  marketplace_removals: setting(z.array(z.string()), []),

  /**
   * Our earlier prices. `{ "ifood": { "products 12": 50 } }` means that product 12 cost 50 reais. If iFood's menu says
   * 50, iFood hasn't got our new price yet.
   */
  former_prices: setting(z.record(z.string(), z.record(z.string(), z.number())), {}),
  incomplete_dishes: setting(z.record(z.string(), optionsOnlyAtIfood), {}),
  /**
   * The marketplaces' ids of deleted or replaced dishes. A newer dish with the same name must not be matched with such
   * an id.
   */
  deleted_items: setting(z.array(z.string()), []),
  /**
   * The ids of dishes that were dropped when one marketplace's menu replaced ZarnFood's. Another marketplace may still
   * sell them, so an upload mustn't delete them there without asking staff.
   */
  replaced_dishes: setting(z.array(z.number()), []),
  /**
   * The ids that our dishes had at 99Food before ZarnFood uploaded its menu. 99Food uses them until it has processed the
   * upload. `{ "n35": 17 }` means that its item "n35" is our dish 17.
   */
  former_99food_items: setting(z.record(z.string(), z.number()), {}),

  /**
   * For each marketplace, the store that was disconnected last, so that it is recognised when it is connected again.
   */
  marketplace_former_stores: setting(z.record(z.string(), formerStore), {}),

  /** The newest version of ZarnFood, as the central server last reported it. */
  latest_version: plainText(z.string(), ''),

  /** The web menu's address for customers. If it is empty, the address from the restaurant's cloud account is used. */
  cardapio_url: setting(z.string(), ''),

  backup_auto: setting(onOff, true),
  backup_schedule: setting(z.string(), '0 3 * * *'),
  backup_keep_days: setting(daysToKeep, 30),
  backup_folder: setting(z.string(), ''),
  /** When a backup was last restored, in milliseconds since 1970. 0 if never. */
  backup_restored_at: setting(z.number(), 0),
  /** True from a restore until the next start of the program, when `prepareRestoredData` runs. */
  backup_is_new: setting(onOff, false),
  /**
   * True after a restore, because backups contain no pictures. False again once missing pictures were fetched from the
   * web menu.
   */
  backup_lacks_pictures: setting(onOff, false),
  /** ZarnFood's menu as it was just before the last restore. */
  undone_menu: setting(
    // `withOtherOptions` has the ids of the dishes whose options the restore changed.
    z.custom<{ dishes: Product[]; categories: Category[]; withOtherOptions: number[] }>(isRecord).optional(),
    undefined,
  ),
  log_keep_days: setting(daysToKeep, 30),
  log_folder: setting(z.string(), ''),

  ai_provider: setting(z.string(), 'gemini'),
  ai_bot_name: setting(z.string(), ''),
  /** The AI attendant's traits that staff have chosen on the settings screen, such as friendly or brief. */
  ai_bot_personalities: setting(z.array(z.string()), []),
  ai_bot_description: setting(z.string(), ''),
  ai_menu_images: setting(z.array(z.string()), []),
  /** True while the WhatsApp service is on. Staff can switch it off, but only until the program's next start. */
  zarnzap_active: setting(onOff, false),
  /**
   * When staff last switched the AI attendant on, in milliseconds since 1970. The attendant doesn't answer older
   * messages.
   */
  attendant_on_since: setting(z.number(), 0),
  zarnzap_token: setting(z.string(), ''),
  zarnzap_receive_port: setting(z.number(), 3001),
  zarnzap_send_port: setting(z.number(), 8008),

  /**
   * When WhatsApp ended the connection with the restaurant's phone, as ISO text. Null again once a phone is connected,
   * or staff disconnect WhatsApp themselves.
   */
  whatsapp_unlinked_at: setting(z.string().nullable(), null),

  /** These two settings have no effect any more. They are still stored because earlier versions read them. */
  auto_print_on_confirm: setting(onOff, false),
  notification_sounds: setting(onOff, true),
};

export type SettingKey = keyof typeof SETTINGS;
export type Settings = {
  [Key in SettingKey]:
    | z.output<(typeof SETTINGS)[Key]['schema']>
    | Extract<(typeof SETTINGS)[Key]['byDefault'], undefined>;
};
/**
 * The values that may be written to a setting. These include the forms that earlier versions stored, such as 'true'.
 */
export type SettingInput<Key extends SettingKey> = z.input<(typeof SETTINGS)[Key]['schema']>;

export const isSettingKey = (key: string): key is SettingKey => Object.hasOwn(SETTINGS, key);

/** The settings whose keys begin with a prefix, such as `stock`. */
export type SettingsNamed<Prefix extends string> = Pick<Settings, Extract<SettingKey, `${Prefix}_${string}`>>;
