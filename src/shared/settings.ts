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

/** What is stored under a key, and what holds while nothing is, or nothing that fits. */
const setting = <Schema extends z.ZodType, Default extends z.output<Schema> | undefined>(
  schema: Schema,
  byDefault: Default,
) => ({ schema, byDefault, isPlainText: false });

/** These few are stored as they are, without JSON's quotes. */
const plainText = <Schema extends z.ZodType<string>, Default extends z.output<Schema> | undefined>(
  schema: Schema,
  byDefault: Default,
) => ({ schema, byDefault, isPlainText: true });

/** Earlier versions stored the words. */
const onOff = z.boolean().or(z.enum(['true', 'false']).transform((word) => word === 'true'));

/** Which orders print their receipt by themselves. The header's switch stores on or off. */
const receiptPrinting = z.enum(['none', 'delivery', 'all']).or(onOff.transform((on) => (on ? 'all' : 'none')));

const copies = z.coerce.number().int().positive();

const formerStore = z.object({
  merchantId: z.string().nullable(),
  settings: z.record(z.string(), z.unknown()),
  isLost: z.boolean(),
  /** Of its orders, since somebody disconnected it. */
  missedSteps: z.array(z.object({ externalId: z.string(), status: z.enum(ORDER_STATUSES) })).default([]),
});

/** A number of days that can't be read deletes nothing: whoever clears up refuses it. */
const daysToKeep = z.number().nonnegative().catch(Number.NaN);

/** Its fields are read one by one where paper is printed: any of them may be missing. */
const printerConfig = z.custom<PrinterConfig>(isRecord);

/** Everything that is kept in the settings table. A new setting is a line here. */
export const SETTINGS = {
  global_auto_confirm: setting(onOff, false),
  global_auto_print: setting(receiptPrinting, 'none'),
  /** Which they were when that was last on. */
  last_receipt_printing: setting(z.enum(['delivery', 'all']), 'all'),
  global_auto_print_kitchen: setting(onOff, false),
  global_delivery_print_copies: setting(copies, 1),
  printer_mode: plainText(z.enum(PRINTER_MODES), 'single'),
  printer_config: setting(printerConfig, undefined),
  printer_kitchen_config: setting(printerConfig, undefined),
  notifications_config: setting(notificationsConfig, DEFAULT_NOTIFICATIONS_CONFIG),
  kitchen_alert_minutes: setting(z.number().positive(), 20),

  /** Whether somebody switched the network's server on. It starts with the program all the same. */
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
  digital_menu_answered_at: setting(z.number().optional(), undefined),
  /** Orders that couldn't be taken in yet, by their number there, and after when each was made. */
  digital_menu_waiting_orders: setting(z.record(z.string(), z.number()), {}),
  digital_menu_coupons: setting(z.array(z.unknown()), []),
  digital_menu_notifications: setting(z.array(z.unknown()), []),
  digital_menu_delivery_config: setting(storedDeliveryFeeConfig, undefined),

  license_data: setting(cloudAccount, undefined),
  cloud_unsent_changes: setting(z.record(z.string(), unsentChange), {}),
  saved_email: plainText(z.string(), undefined),
  saved_password_encrypted: plainText(z.string(), undefined),

  /** Where the central server still keeps the tokens of a marketplace that was disconnected. */
  marketplace_removals: setting(z.array(z.string()), []),

  /** What dishes and options cost here before any change was to reach a marketplace, which may still ask as much. */
  former_prices: setting(z.record(z.string(), z.record(z.string(), z.number())), {}),
  /**
   * The options at iFood that aren't here, by their dish and their ids there: each with the number of the group here that it
   * belongs to, if any.
   */
  incomplete_dishes: setting(z.record(z.string(), z.record(z.string(), z.number().nullable())), {}),
  /** What dishes that were deleted here are at the marketplaces: off sale there, and no dish that is made later. */
  deleted_items: setting(z.array(z.string()), []),

  /** What was known of a store when its pairing ended, by marketplace. `isLost`: nobody here wanted that. */
  marketplace_former_stores: setting(z.record(z.string(), formerStore), {}),

  /** The latest version that the central server has told of. */
  latest_version: plainText(z.string(), ''),

  /** Where customers find the web menu, if not where their account has it. */
  cardapio_url: setting(z.string(), ''),

  backup_auto: setting(onOff, true),
  backup_schedule: setting(z.string(), '0 3 * * *'),
  backup_keep_days: setting(daysToKeep, 30),
  backup_folder: setting(z.string(), ''),
  /** When the data were last brought back from a backup, in milliseconds since 1970. */
  backup_restored_at: setting(z.number(), 0),
  /** They were, and the services haven't seen to them yet. */
  backup_is_new: setting(onOff, false),
  /** Its pictures are still to be looked for. */
  backup_lacks_pictures: setting(onOff, false),
  /** The menu of the time that was undone, where it went on from the backup. */
  undone_menu: setting(
    z.custom<{ dishes: Product[]; categories: Category[]; withOtherOptions: number[] }>(isRecord).optional(),
    undefined,
  ),
  log_keep_days: setting(daysToKeep, 30),
  log_folder: setting(z.string(), ''),

  ai_provider: setting(z.string(), 'gemini'),
  ai_bot_name: setting(z.string(), ''),
  /** What its tone is made of, by the names that the settings screen gives. */
  ai_bot_personalities: setting(z.array(z.string()), []),
  ai_bot_description: setting(z.string(), ''),
  ai_menu_images: setting(z.array(z.string()), []),
  /** Whether the service was on when somebody last switched it. It starts with the program all the same. */
  zarnzap_active: setting(onOff, false),
  /** When somebody last switched the attendant on, in milliseconds since 1970. */
  attendant_on_since: setting(z.number(), 0),
  zarnzap_token: setting(z.string(), ''),
  zarnzap_receive_port: setting(z.number(), 3001),
  zarnzap_send_port: setting(z.number(), 8008),

  /** When WhatsApp ended the pairing: null again once a phone is linked, or somebody here disconnects it. */
  whatsapp_unlinked_at: setting(z.string().nullable(), null),

  /** Nothing goes by these two: earlier versions read them. */
  auto_print_on_confirm: setting(onOff, false),
  notification_sounds: setting(onOff, true),
};

export type SettingKey = keyof typeof SETTINGS;
export type Settings = {
  [Key in SettingKey]:
    | z.output<(typeof SETTINGS)[Key]['schema']>
    | Extract<(typeof SETTINGS)[Key]['byDefault'], undefined>;
};
/** What may be stored: the earlier forms too. */
export type SettingInput<Key extends SettingKey> = z.input<(typeof SETTINGS)[Key]['schema']>;

export const isSettingKey = (key: string): key is SettingKey => Object.hasOwn(SETTINGS, key);

export type SettingsNamed<Prefix extends string> = Pick<Settings, Extract<SettingKey, `${Prefix}_${string}`>>;
