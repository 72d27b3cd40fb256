import type { BillLine, TableOrderDetails } from '@shared/channels/tables';
import { sumMoney } from '@shared/utils/money';
import { amountDue } from '@shared/utils/order-totals';
import { amountFor, remainingQuantity, roundPart, serviceFeeOn, unitPriceWithExtras } from '@shared/utils/table-bill';

/** A line of the bill that isn't fully paid, and how much of it the next payment covers. */
export interface BillItemSelection extends BillLine {
  remainingQty: number;
  selectedQty: number;
  selected: boolean;
  /**
   * The number of equal shares into which each unit is split, so that guests can pay for one dish together. Missing if
   * it isn't split.
   */
  virtualParts?: number;
}

/** All lines that aren't fully paid. Each is selected with its whole remaining quantity. */
export const openItems = (orders: TableOrderDetails[]): BillItemSelection[] =>
  orders
    .flatMap(({ items }) => items)
    .map((line) => ({ ...line, remainingQty: remainingQuantity(line) }))
    .filter(({ remainingQty }) => remainingQty > 0)
    .map((line) => ({ ...line, selectedQty: line.remainingQty, selected: true }));

export function withQuantity(item: BillItemSelection, quantity: number): BillItemSelection {
  const selectedQty = roundPart(Math.min(Math.max(quantity, 0), item.remainingQty));
  return { ...item, selectedQty, selected: selectedQty > 0 };
}

export const UNIT_PARTS = [2, 3, 4];

export const isUntouched = ({ paidQuantity, cancelledQuantity }: BillItemSelection): boolean =>
  paidQuantity === 0 && cancelledQuantity === 0;

/** Selects one half, third or quarter of a unit. */
export const divideUnit = (item: BillItemSelection, parts: number): BillItemSelection => ({
  ...withQuantity(item, 1 / parts),
  virtualParts: parts,
});

/** Selects one more or one less: a part if the line is divided into parts, otherwise a whole unit. */
export function stepItem(item: BillItemSelection, step: 1 | -1): BillItemSelection {
  const { isSplit, selectedParts, totalParts } = fractionsOf(item);
  return withQuantity(item, isSplit ? (selectedParts + step) / totalParts : item.selectedQty + step);
}

/** Selects what one guest pays if `people` guests share the unpaid part of the bill equally. */
export const shareAmong = (items: BillItemSelection[], people: number): BillItemSelection[] =>
  items.map((item) => {
    const share = withQuantity(item, item.remainingQty / people);
    return { ...share, virtualParts: people === 1 ? undefined : partsIn(share.selectedQty) };
  });

const MOST_PARTS = 60;

/**
 * Returns the smallest number of equal parts into which a unit must be split to get this quantity: 5 for 0.4 (two
 * fifths). Undefined if it exceeds 60.
 */
function partsIn(quantity: number): number | undefined {
  for (let parts = 1; parts <= MOST_PARTS; parts++) {
    const count = quantity * parts;
    if (Math.abs(count - Math.round(count)) < 0.0001 * parts) return parts;
  }
  return undefined;
}

export interface FractionParts {
  isSplit: boolean;
  /** Into how many parts one unit is divided. Not used if `isSplit` is false. */
  totalParts: number;
  remainingParts: number;
  selectedParts: number;
  partPrice: number;
}

/**
 * Maps the unpaid fraction of a dish to the number of parts into which customers have split it. 0.67 means three parts,
 * one of them paid.
 */
const COMMON_PARTS: [unpaid: number, parts: number][] = [
  [0.5, 2],
  [0.33, 3],
  [0.67, 3],
  [0.25, 4],
  [0.75, 4],
];

const TOLERANCE = 0.02;

export function detectFractionParts(
  remainingQty: number,
  selectedQty: number,
  unitPrice: number,
  virtualParts = 1,
): FractionParts {
  const rest = remainingQty % 1;
  const left = rest > 0.01 ? COMMON_PARTS.find(([unpaid]) => Math.abs(rest - unpaid) < TOLERANCE)?.[1] : undefined;
  const totalParts = virtualParts > 1 ? virtualParts : (left ?? 1);
  if (totalParts === 1) {
    return {
      isSplit: false,
      totalParts: remainingQty,
      remainingParts: remainingQty,
      selectedParts: selectedQty,
      partPrice: unitPrice,
    };
  }
  const remainingParts = Math.round(remainingQty * totalParts);
  const selectedParts = Math.min(Math.round(selectedQty * totalParts), remainingParts);
  return { isSplit: true, totalParts, remainingParts, selectedParts, partPrice: unitPrice / totalParts };
}

export const fractionsOf = (item: BillItemSelection): FractionParts =>
  detectFractionParts(item.remainingQty, item.selectedQty, unitPriceWithExtras(item), item.virtualParts);

export const itemsToPay = (items: BillItemSelection[]): BillItemSelection[] =>
  items.filter(({ selected, selectedQty }) => selected && selectedQty > 0);

interface Charges {
  serviceFeePercent: number;
  /** The discount on this payment only. */
  discount: number;
  /** The part of the bill's discount that earlier payments haven't used. */
  billDiscount: number;
}

export function totalsOf(items: BillItemSelection[], { serviceFeePercent, discount, billDiscount }: Charges) {
  const subtotal = sumMoney(itemsToPay(items).map((item) => amountFor(item, item.selectedQty)));
  const serviceFee = serviceFeeOn(subtotal, { percent: serviceFeePercent, discount });
  const used = Math.min(discount, subtotal + serviceFee);
  return {
    subtotal,
    serviceFee,
    due: amountDue(subtotal, { serviceFee, discount, deliveryFee: 0 }),
    /** What stays unpaid after this payment. The service fee isn't included, because each payment adds its own. */
    left: amountDue(sumMoney(items.map((item) => amountFor(item))) - subtotal, {
      serviceFee: 0,
      discount: Math.max(0, billDiscount - used),
      deliveryFee: 0,
    }),
  };
}
