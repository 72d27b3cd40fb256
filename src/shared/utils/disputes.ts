import type { Dispute } from '../channels/disputes';
import { parseUtc } from './dates';
import { isRecord, type JsonRecord, parseJson } from './json';

export const isNineFoodDispute = (externalDisputeId: string | undefined): boolean =>
  externalDisputeId?.startsWith('99food-') ?? false;

/** Whose move it is. */
type DisputeStage = 'restaurant' | 'customer' | 'finished';

export function stageOf({ status, expiresAt }: Pick<Dispute, 'status' | 'expiresAt'>, now = new Date()): DisputeStage {
  switch (status) {
    case 'PENDING':
    case 'ALTERNATIVE_REJECTED_BY_CUSTOMER':
      return 'restaurant';
    // The customer's reply stands until the deadline; then the marketplace has decided.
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
  /** Reais for one. */
  price: number;
  reason: string | null;
  /** Addresses of the customer's pictures. */
  pictures: string[];
  /** Chosen with another item, as extra cheese is. */
  isComplement: boolean;
}

/** What a marketplace tells of a dispute besides its message. */
export interface DisputeFacts {
  handshakeType: string | null;
  /** Agreeing needs one of these, if there are any. */
  acceptReasons: string[];
  pictures: string[];
  items: DisputedItem[];
}

/** Of a dispute's metadata, or of what an entry of its history holds. */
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

/** All that the customer sent, those of single items last. */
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

/** What the disputed items cost, in reais. */
export const disputedAmount = (metadata: string | null): number =>
  itemsOf(recordOf(parseJson(metadata))).reduce(
    (sum, { amount, quantity }) => sum + reaisOf(amount) * (Number(quantity ?? 1) || 1),
    0,
  );

export interface DisputeAlternative {
  id: string;
  type: string;
  /** Whole cents that may be offered at most; 0 where the marketplace sets no limit. */
  maxAmountCents: number;
  minutes: number[];
  reasons: string[];
}

/** What may be offered instead of what the customer asks for. */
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

/** iFood writes money as whole cents, in a record or bare, as text or as a number. */
function centsOf(amount: unknown): number {
  const value = isRecord(amount) ? amount.value : amount;
  const cents = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof cents === 'number' && Number.isFinite(cents) ? Math.max(0, Math.round(cents)) : 0;
}

export const reaisOf = (amount: unknown): number => centsOf(amount) / 100;

/** One thing comes without a list around it. */
export const oneOrMany = (value: unknown): JsonRecord[] => [value].flat().filter(isRecord);

const itemsOf = ({ items, item }: JsonRecord): JsonRecord[] => oneOrMany(items ?? item);
const picturesOf = (value: unknown): string[] => oneOrMany(value).flatMap(({ url }) => textOf(url) ?? []);
const recordOf = (value: unknown): JsonRecord => (isRecord(value) ? value : {});
const textsOf = (value: unknown): string[] => (Array.isArray(value) ? value.flatMap((each) => textOf(each) ?? []) : []);
const textOf = (value: unknown): string | null =>
  typeof value === 'number' || (typeof value === 'string' && value) ? String(value) : null;
