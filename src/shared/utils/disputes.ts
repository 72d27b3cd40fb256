import type { Dispute } from '../channels/disputes';
import { parseUtc } from './dates';
import { isRecord, type JsonRecord, parseJson } from './json';

export const isNineFoodDispute = (externalDisputeId: string | undefined): boolean =>
  externalDisputeId?.startsWith('99food-') ?? false;

/** Who must act next in a dispute. */
type DisputeStage = 'restaurant' | 'customer' | 'finished';

export function stageOf({ status, expiresAt }: Pick<Dispute, 'status' | 'expiresAt'>, now = new Date()): DisputeStage {
  switch (status) {
    case 'PENDING':
    case 'ALTERNATIVE_REJECTED_BY_CUSTOMER':
      return 'restaurant';
    // The restaurant can still answer the customer's reply until the deadline. After that, the marketplace decides.
    case 'ALTERNATIVE_REPLIED':
      return expiresAt && parseUtc(expiresAt) < now ? 'finished' : 'restaurant';
    case 'ALTERNATIVE_PROPOSED':
      return 'customer';
    default:
      return 'finished';
  }
}

export interface DisputedItem {
  name: string | null;
  quantity: number;
  /** The price of one unit, in reais. */
  price: number;
  reason: string | null;
  /** The URLs of the pictures that the customer has sent of this item. */
  pictures: string[];
  /** True for an extra that belongs to another item, such as extra cheese. */
  isComplement: boolean;
}

/** The details that a marketplace sends about a dispute. */
export interface DisputeFacts {
  handshakeType: string | null;
  /** If the list isn't empty, the restaurant must choose one of these reasons to accept the dispute. */
  acceptReasons: string[];
  pictures: string[];
  items: DisputedItem[];
}

/** Reads the details from a dispute's `metadata`, or from an entry of its history. */
export function readFacts(metadata: unknown): DisputeFacts {
  const facts = recordOf(typeof metadata === 'string' ? parseJson(metadata) : metadata);
  return {
    handshakeType: textOf(facts.handshakeType),
    acceptReasons: textsOf(facts.acceptCancellationReasons),
    pictures: picturesOf(facts.evidences),
    items: [
      ...itemsOf(facts).map((item) => readItem(item, false)),
      ...oneOrMany(facts.garnishItems).map((item) => readItem(item, true)),
    ],
  };
}

export const picturesIn = ({ pictures, items }: DisputeFacts): string[] => [
  ...pictures,
  ...items.flatMap((item) => item.pictures),
];

const readItem = (item: JsonRecord, isComplement: boolean): DisputedItem => ({
  name: textOf(item.name) ?? textOf(item.externalCode),
  quantity: Number(item.quantity ?? 1) || 1,
  price: typeof item.price === 'number' ? item.price : reaisOf(item.amount),
  reason: textOf(item.reason),
  pictures: picturesOf(item.evidences ?? item.evidence),
  isComplement,
});

export const disputedAmount = (metadata: string | null): number =>
  itemsOf(recordOf(parseJson(metadata))).reduce(
    (sum, { amount, quantity }) => sum + reaisOf(amount) * (Number(quantity ?? 1) || 1),
    0,
  );

export interface DisputeAlternative {
  id: string;
  type: string;
  /** The highest amount that the restaurant may offer, in cents. 0 if the marketplace sets no limit. */
  maxAmountCents: number;
  minutes: number[];
  reasons: string[];
}

/** Reads which offers the restaurant may make to settle a dispute, such as a partial refund. */
export const readAlternatives = (alternatives: string | null): DisputeAlternative[] =>
  oneOrMany(parseJson(alternatives)).map(({ id, type, metadata }) => {
    const { maxAmount, amount, allowedsAdditionalTimeInMinutes, allowedsAdditionalTimeReasons } = recordOf(metadata);
    return {
      id: textOf(id) ?? '',
      type: textOf(type) ?? '',
      maxAmountCents: centsOf(maxAmount) || centsOf(amount),
      minutes: Array.isArray(allowedsAdditionalTimeInMinutes) ? allowedsAdditionalTimeInMinutes.map(Number) : [],
      reasons: textsOf(allowedsAdditionalTimeReasons),
    };
  });

/** iFood sends cents as a number, a text, or an object with a `value`. */
function centsOf(amount: unknown): number {
  const value = isRecord(amount) ? amount.value : amount;
  const cents = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof cents === 'number' && Number.isFinite(cents) ? Math.max(0, Math.round(cents)) : 0;
}

export const reaisOf = (amount: unknown): number => centsOf(amount) / 100;

/** Returns a list of objects, even if the marketplace has sent a single object instead of a list. */
export const oneOrMany = (value: unknown): JsonRecord[] => [value].flat().filter(isRecord);

const itemsOf = ({ items, item }: JsonRecord): JsonRecord[] => oneOrMany(items ?? item);
const picturesOf = (value: unknown): string[] => oneOrMany(value).flatMap(({ url }) => textOf(url) ?? []);
const recordOf = (value: unknown): JsonRecord => (isRecord(value) ? value : {});
const textsOf = (value: unknown): string[] => (Array.isArray(value) ? value.flatMap((each) => textOf(each) ?? []) : []);
const textOf = (value: unknown): string | null =>
  typeof value === 'number' || (typeof value === 'string' && value) ? String(value) : null;
