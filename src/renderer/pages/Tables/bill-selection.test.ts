/*
 * Tests how a restaurant bill is split: dividing dishes into parts, choosing what to pay, and
 * calculating totals with discount and service fee. Most cases build a small order, turn it into
 * selectable items with `openItems` and pass these to the function under test. The last tests
 * simulate guests paying one after another, to show that rounding neither loses nor adds a cent.
 */
import type { TableOrderDetails } from '@shared/channels/tables';
import { sumMoney } from '@shared/utils/money';
import { expect, test } from 'vitest';

import {
  type BillItemSelection,
  detectFractionParts,
  divideUnit,
  fractionsOf,
  openItems,
  shareAmong,
  stepItem,
  totalsOf,
} from './bill-selection';

/**
 * Builds an order from partial lines. The index becomes the id, and a line's own fields override
 * the defaults because they are spread last. The cast is needed as other fields of an order are
 * left out.
 */
const orderOf = (...lines: object[]) =>
  ({
    items: lines.map((line, id) => ({ id, quantity: 1, paidQuantity: 0, cancelledQuantity: 0, extras: [], ...line })),
  }) as unknown as TableOrderDetails;

// The columns after the name are the unpaid quantity, the chosen quantity, the expected unpaid,
// chosen and total parts, and the division made on screen. In the last case 2 dishes divided into
// halves give 4 parts, of which 0.5 is one.
test.each([
  // The last number says into how many parts staff have divided a unit on this screen.
  ['one of three thirds', 1, 0.3333, 3, 1, 3, 3],
  ['both unpaid thirds', 0.6667, 0.6667, 2, 2, 3, undefined],
  ['the unpaid half', 0.5, 0.5, 1, 1, 2, undefined], // after two quarters were paid
  ['two of three unpaid quarters', 0.75, 0.5, 3, 2, 4, undefined],
  ['one of four halves', 2, 0.5, 4, 1, 2, 2],
])(
  'the bill shows a shared dish in whole parts, such as 2 of 3 instead of 0.67: %s',
  (_case, remaining, chosen, remainingParts, selectedParts, totalParts, divided) => {
    // The price passed in is 30 for a whole dish, so a third costs 10 and a quarter 7.50.
    expect(detectFractionParts(remaining, chosen, 30, divided)).toEqual({
      isSplit: true,
      totalParts,
      remainingParts,
      selectedParts,
      partPrice: 30 / totalParts,
    });
  },
);

test('staff can select the unpaid 0.6 of a dish for payment only as a whole', () => {
  const [item] = openItems([orderOf({ unitPrice: 10, paidQuantity: 0.4 })]);
  // 1 - 0.4 leaves 0.6, and `openItems` has already selected all of it. It is not treated as a
  // split.
  expect(fractionsOf(item!)).toMatchObject({ isSplit: false, selectedParts: 0.6 });
  const none = stepItem(item!, -1);
  expect(none).toMatchObject({ selected: false, selectedQty: 0 });
  // One step down goes straight to 0, and one step up returns to 0.6, not to 1, which would be
  // more than is unpaid.
  expect(stepItem(none, 1)).toMatchObject({ selected: true, selectedQty: 0.6 });
});

test('a dish counts as fully paid if 0.9999 of it is paid, as after three payments of 0.3333', () => {
  expect(openItems([orderOf({ unitPrice: 5, paidQuantity: 0.9999 })])).toEqual([]);
});

const cheese = { extraName: 'Queijo', extraPrice: 2, quantity: 3 };
/**
 * The dish costs 24 and its extras 3 × 2 = 6, together 30. After the division into three, one
 * third is selected: 10 to pay and 20 left.
 */
const thirdOfDish = divideUnit(openItems([orderOf({ unitPrice: 24, extras: [cheese] })])[0]!, 3);

test('paying a third of a dish also pays a third of its extras', () => {
  const charges = { serviceFeePercent: 0, discount: 0, billDiscount: 0 };
  expect(totalsOf([thirdOfDish], charges)).toEqual({ subtotal: 10, serviceFee: 0, due: 10, left: 20 });
});

test('the service fee is calculated after the discount has been subtracted', () => {
  const charges = { serviceFeePercent: 10, discount: 4, billDiscount: 4 };
  // 10 - 4 = 6, and 10% of that is 0.6, which makes 6.6. A fee on the full 10 would be 1. The
  // discount is used up here, so the 20 left stay unchanged.
  expect(totalsOf([thirdOfDish], charges)).toEqual({ subtotal: 10, serviceFee: 0.6, due: 6.6, left: 20 });
});

test('if a discount exceeds one guest’s payment, the unused part is taken off the rest of the bill', () => {
  // This payment uses 10 of the discount of 50. The rest of it covers the 20 that are left.
  const charges = { serviceFeePercent: 10, discount: 50, billDiscount: 50 };
  expect(totalsOf([thirdOfDish], charges)).toMatchObject({ due: 0, left: 0 });
});

/**
 * Lets guests pay a bill of R$ 66.76 in equal shares, one after another. Returns the shares and what is left unpaid.
 */
function payInShares(people: number) {
  // 2 × 33.33 + 0.10 = 66.76. The second line is so cheap that a share of it can be less than a
  // cent, which puts the rounding to the test.
  let order = orderOf({ unitPrice: 33.33, quantity: 2 }, { unitPrice: 0.1 });
  const shares: BillItemSelection[][] = [];
  // Counts down because each share is taken from what is still open. Three guests pay a third,
  // then half of the rest, then all of it, so the last one also takes the rounding remainder.
  for (let left = people; left > 0; left--) {
    const share = shareAmong(openItems([order]), left);
    shares.push(share);
    // Records the payment by raising the paid quantity. The next order consists of the items in
    // this share, so an item missing from it would vanish from the bill.
    order = orderOf(...share.map((item) => ({ ...item, paidQuantity: item.paidQuantity + item.selectedQty })));
  }
  return { shares, unpaid: openItems([order]) };
}

test.each([2, 3, 5, 7, 20])('%d guests who share a bill equally pay exactly its total', (people) => {
  const { shares, unpaid } = payInShares(people);
  const charges = { serviceFeePercent: 0, discount: 0, billDiscount: 0 };
  // For 20 guests an exact share would be 3.338. Twenty payments of 3.34 would give 66.80 and of
  // 3.33 only 66.60, so the shares have to differ by a cent here and there.
  expect(sumMoney(shares.map((share) => totalsOf(share, charges).subtotal))).toBe(66.76);
  expect(unpaid).toEqual([]);
});

test.each([2, 3, 5, 7, 20])('the screen shows which part of a dish each of %d guests pays', (people) => {
  for (const item of payInShares(people).shares.flat()) {
    const { isSplit, selectedParts, totalParts } = fractionsOf(item);
    // Quantities are rounded, for example 0.3333 for a third, so the comparison allows a
    // difference of less than 0.0005.
    expect(isSplit ? selectedParts / totalParts : selectedParts).toBeCloseTo(item.selectedQty, 3);
  }
});
