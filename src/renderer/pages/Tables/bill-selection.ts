import type { BillLine, TableOrderDetails } from '@shared/channels/tables';
import { sumMoney } from '@shared/utils/money';
import { amountDue } from '@shared/utils/order-totals';
import { amountFor, remainingQuantity, roundPart, serviceFeeOn, unitPriceWithExtras } from '@shared/utils/table-bill';

/** A line that still owes something, and how much of it is being paid now. */
export interface BillItemSelection extends BillLine {
  remainingQty: number;
  selectedQty: number;
  selected: boolean;
  /** Into how many parts each unit was divided here. */
  virtualParts?: number;
}

/** All that is open, chosen whole. */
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

/** Only a line of which nothing is settled is divided anew: the parts of one that is can be told from its rest. */
export const isUntouched = ({ paidQuantity, cancelledQuantity }: BillItemSelection): boolean =>
  paidQuantity === 0 && cancelledQuantity === 0;

/** One half, third or quarter of a unit. */
export const divideUnit = (item: BillItemSelection, parts: number): BillItemSelection => ({
  ...withQuantity(item, 1 / parts),
  virtualParts: parts,
});

/** One more or one less: of its parts where it is divided, else of its units. */
export function stepItem(item: BillItemSelection, step: 1 | -1): BillItemSelection {
  const { isSplit, selectedParts, totalParts } = fractionsOf(item);
  return withQuantity(item, isSplit ? (selectedParts + step) / totalParts : item.selectedQty + step);
}

/** What one of so many people pays, who share all of it equally. */
export const shareAmong = (items: BillItemSelection[], people: number): BillItemSelection[] =>
  items.map((item) => {
    const share = withQuantity(item, item.remainingQty / people);
    return { ...share, virtualParts: people === 1 ? undefined : partsIn(share.selectedQty) };
  });

const MOST_PARTS = 60;

/** The fewest parts of a unit that the quantity is a number of: 5 for 0.4. */
function partsIn(quantity: number): number | undefined {
  for (let parts = 1; parts <= MOST_PARTS; parts++) {
    const count = quantity * parts;
    if (Math.abs(count - Math.round(count)) < 0.0001 * parts) return parts;
  }
  return undefined;
}

export interface FractionParts {
  isSplit: boolean;
  /** In one unit. */
  totalParts: number;
  remainingParts: number;
  selectedParts: number;
  partPrice: number;
}

const COMMON_PARTS: [part: number, parts: number][] = [
  [0.5, 2],
  [0.33, 3],
  [0.67, 3],
  [0.25, 4],
  [0.75, 4],
];

/** A fifth is no quarter. */
const NEAR = 0.02;

/** Shows a line in parts when it was divided here, or when earlier payments left a part of a unit. */
export function detectFractionParts(
  remainingQty: number,
  selectedQty: number,
  unitPrice: number,
  virtualParts = 1,
): FractionParts {
  const rest = remainingQty % 1;
  const left = rest > 0.01 ? COMMON_PARTS.find(([part]) => Math.abs(rest - part) < NEAR)?.[1] : undefined;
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
  discount: number;
  /** What the bill's orders have to take off, of which this payment uses some. */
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
    /** What the table still owes afterwards. */
    left: amountDue(sumMoney(items.map((item) => amountFor(item))) - subtotal, {
      serviceFee: 0,
      discount: Math.max(0, billDiscount - used),
      deliveryFee: 0,
    }),
  };
}
