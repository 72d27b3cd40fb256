/** The values that columns of the database may hold, such as an order's status, and the flags of numeric columns. */

export const USER_ROLES = ['admin', 'operator', 'kitchen', 'cashier'] as const;
export const STAFF_ROLES = ['operator', 'cashier', 'admin'] as const;

export const PRODUCT_TYPES = ['finished', 'ingredient', 'both'] as const;

export const ORDER_SOURCES = ['counter', 'whatsapp', 'cardapio', 'ifood', '99food', 'manual'] as const;
export const ORDER_STATUSES = [
  'new',
  'confirmed',
  'preparing',
  'ready',
  'delivering',
  'delivered',
  'cancelled',
] as const;
/** Who cancelled an order. `platform` is the marketplace itself. */
export type Canceller = 'restaurant' | 'customer' | 'platform';
export const ORDER_TYPES = ['delivery', 'pickup', 'table'] as const;
/** The two papers that an order can print: `full` is the customer's receipt, `kitchen` the kitchen's ticket. */
export const ORDER_PAPERS = ['full', 'kitchen'] as const;
/** What the outbox can hold for an order: a confirmation, status or message to send, or a paper to print. */
export const OUTBOX_KINDS = ['confirmation', 'status', 'message', ...ORDER_PAPERS] as const;
export const PAYMENT_STATUSES = ['pending', 'paid'] as const;

export const DISPUTE_STATUSES = [
  'PENDING',
  'ACCEPTED_BY_MERCHANT',
  'REJECTED_BY_MERCHANT',
  'ALTERNATIVE_PROPOSED',
  'ALTERNATIVE_REPLIED',
  'ALTERNATIVE_REJECTED_BY_CUSTOMER',
  'ACCEPTED',
  'REJECTED',
  'CONCLUDED',
  'EXPIRED',
  'RESOLVED',
  'UNKNOWN',
] as const;
export const DISPUTE_EVENT_SOURCES = ['IFOOD', '99FOOD', 'MERCHANT'] as const;

export const INTEGRATION_PROVIDERS = ['ifood', 'ninefood'] as const;
export const INTEGRATION_STATUSES = ['inactive', 'pending_auth', 'pending_merchant', 'active'] as const;

export const TABLE_STATUSES = ['available', 'occupied', 'reserved', 'cleaning'] as const;
export const TABLE_SHAPES = ['square', 'round', 'horizontal', 'vertical'] as const;

export const CONVERSATION_STATUSES = ['bot', 'active', 'transferred', 'resolved'] as const;

/** Why staff were called to a WhatsApp chat that the AI attendant doesn't answer. */
export const HAND_OVER_REASONS = [
  'asked', // the customer asked for a person
  'forget', // the customer wants their data deleted
  'late', // the message arrived so late that the AI attendant must not answer it any more
  'restored', // a backup was restored, so it is unknown whether the customer still needs an answer
  'unanswered', // the AI attendant was switched off before it had answered, or hasn't answered for some minutes
  'unread', // the customer wrote while the AI attendant was off, and no staff have read it
  'failed', // the AI attendant couldn't answer, because of an error
  'endless', // the AI attendant has answered dozens of times in a few minutes: the customer may be a robot
] as const;
export type HandOverReason = (typeof HAND_OVER_REASONS)[number];
export const MESSAGE_DIRECTIONS = ['in', 'out'] as const;
export const MESSAGE_TYPES = ['text', 'image', 'audio', 'document', 'video'] as const;
export const MESSAGE_SENDERS = ['bot', 'human', 'system'] as const;

export const CASH_SESSION_STATUSES = ['open', 'closed'] as const;
export const CASH_MOVEMENT_TYPES = ['opening', 'closing', 'reconcile', 'cashin', 'cashout'] as const;
export const CASH_CATEGORY_TYPES = ['revenue', 'expense'] as const;
export const FINANCIAL_RECORD_TYPES = ['payable', 'receivable'] as const;
export const FINANCIAL_RECORD_STATUSES = ['pending', 'paid', 'cancelled', 'overdue'] as const;

export const STOCK_MOVEMENT_TYPES = [
  'sale',
  'sale_cancel',
  'recipe_consumption',
  'purchase',
  'count_adjustment',
  'adjustment_in',
  'adjustment_out',
] as const;
export const STOCK_ALERT_TYPES = ['negative_stock', 'out_of_stock', 'low_stock'] as const;
export const STOCK_ALERT_STATUSES = ['pending', 'acknowledged'] as const;
export const STOCK_COUNT_STATUSES = ['draft', 'completed', 'approved'] as const;

export const PURCHASE_SOURCES = ['manual', 'nfe_import', 'auto_replenishment'] as const;
export const PURCHASE_STATUSES = ['draft', 'partial', 'received', 'cancelled'] as const;
export const PURCHASE_MATCH_STATUSES = ['matched', 'unmatched'] as const;

export const SYNC_PLATFORMS = ['ifood', 'ninefood', 'digital_menu'] as const;
export const SYNC_ENTITY_TYPES = ['product', 'category', 'extraGroup', 'extraGroupItem', 'all', 'listing'] as const;
export const SYNC_ACTIONS = ['upsert', 'delete'] as const;
/** The changed parts of a dish or category, as bits that can be combined in one number. */
export const CHANGED = {
  ifMissing: 0, // nothing changed: the dish or category is only sent if the marketplace doesn't have it yet
  price: 1,
  status: 2, // on sale or not
  options: 4, // what customers can choose with a dish, such as its size or extra cheese
  text: 8, // name and description
  photo: 16,
  code: 32,
  category: 64, // a dish moved to another category
  place: 128, // a dish's position in its category
  switched: 256, // one of the dish's options went on sale or off sale
  rest: 508, // all of the parts above except price and status
  all: 511,
  onlyOurOptions: 512, // not a change: when the dish is sent, delete its options that exist only at iFood
  optionsOffSale: 1024,
} as const;
export const MENU_MATCH = {
  // When the marketplace's menu is matched with ZarnFood's, keep the special prices that staff have set for this
  // marketplace.
  keepsSetPrices: 1,
  isOurMenuOlder: 2, // after an old backup was restored, the marketplace's prices and sold-out dishes count
  notesAllOptions: 4,
} as const;
/**
 * The statuses of queued menu changes. `processing` and `undecided` only exist for the entry `listing`, which compares a
 * marketplace's menu with ZarnFood's.
 */
export const SYNC_STATUSES = [
  'pending', // waits to be sent, or to be sent again after an outage
  'processing', // waits until 99Food has processed the menu that ZarnFood has uploaded
  'error', // was refused, or has failed five times; it is still retried, after longer and longer waits
  'undecided', // waits until staff choose a menu, because uploading ZarnFood's would delete dishes at 99Food
  'uploaded', // was part of a whole menu that 99Food has received, so it must not cause another upload
] as const;

export type UserRole = (typeof USER_ROLES)[number];
export type StaffRole = (typeof STAFF_ROLES)[number];
export type OrderSource = (typeof ORDER_SOURCES)[number];
export type OrderStatus = (typeof ORDER_STATUSES)[number];
export type OrderPaper = (typeof ORDER_PAPERS)[number];
export type OutboxKind = (typeof OUTBOX_KINDS)[number];
export type OrderType = (typeof ORDER_TYPES)[number];
export type PaymentStatus = (typeof PAYMENT_STATUSES)[number];
export type ConversationStatus = (typeof CONVERSATION_STATUSES)[number];
export type MessageType = (typeof MESSAGE_TYPES)[number];
export type MessageSender = (typeof MESSAGE_SENDERS)[number];
export type StockMovementType = (typeof STOCK_MOVEMENT_TYPES)[number];
export type SyncPlatform = (typeof SYNC_PLATFORMS)[number];
export type SyncEntityType = (typeof SYNC_ENTITY_TYPES)[number];
export type SyncAction = (typeof SYNC_ACTIONS)[number];
