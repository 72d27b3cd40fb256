/** The closed word lists of the database's text columns, in the order in which screens offer them. */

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
/** Who may call an order off. */
export type Canceller = 'restaurant' | 'customer' | 'platform';
export const ORDER_TYPES = ['delivery', 'pickup', 'table'] as const;
/** An order prints as its receipt or as the kitchen's ticket. */
export const ORDER_PAPERS = ['full', 'kitchen'] as const;
/**
 * The place that an order came from is asked to confirm it, and told its status; its customer gets a message; its papers
 * print.
 */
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

/**
 * Why a person was called to a chat: its customer asked for one, wants to be forgotten, or wrote too late for the
 * attendant; what was said there was undone by a restore; the attendant owed an answer, or was off and nobody had read
 * it; it couldn't answer, or answered without end.
 */
export const HAND_OVER_REASONS = [
  'asked',
  'forget',
  'late',
  'restored',
  'unanswered',
  'unread',
  'failed',
  'endless',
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
/**
 * What of a dish or a category changed: each has a bit of its own, so that changes add up until they are sent. `place` is
 * where a dish stands in its category. `switched`: an option of it went on or off sale. `soldOut`: those that are off
 * here go off there, and none comes back. `alone`: nothing stays that only the marketplace has.
 */
export const CHANGED = {
  price: 1,
  status: 2,
  options: 4,
  text: 8,
  photo: 16,
  code: 32,
  category: 64,
  place: 128,
  switched: 256,
  rest: 508,
  all: 511,
  alone: 512,
  soldOut: 1024,
} as const;
/** `undecided`: only people can say what becomes of it. */
export const SYNC_STATUSES = ['pending', 'processing', 'error', 'undecided'] as const;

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
