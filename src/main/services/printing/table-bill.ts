/*
 * Lays out the bill that guests at a table get before they pay, either for all that is still open
 * or for the items one guest selected. Both exported functions turn their input into priced items,
 * work out a service fee and hand the result to `layOut`, which prints the same sections for both
 * and calculates the total. Nothing is stored or sent to a printer here: the result is a list of
 * lines that fit the given number of columns.
 */
import type { PreBillItem } from '@shared/channels/printer';
import type { BillOrder } from '@shared/schemas/printer';
import type { Restaurant } from '@shared/types/records';
import { roundToCents, sumMoney } from '@shared/utils/money';
import { amountDue } from '@shared/utils/order-totals';
import { amountFor, remainingQuantity, serviceFeeOn, unitPriceWithExtras } from '@shared/utils/table-bill';

import {
  amountLine,
  BLANK,
  centred,
  itemLines,
  type Line,
  plain,
  type PricedItem,
  printedTime,
  restaurantName,
  separator,
  title,
} from './paper';

interface Bill {
  title: string;
  itemsHeading: string;
  totalLabel: string;
  items: PricedItem[];
  discount: number;
  serviceFee: number;
}

/** The bill for everything that a table's guests still have to pay. */
export function tableBill(
  tableNumber: number,
  orders: BillOrder[],
  restaurant: Restaurant | undefined,
  columns: number,
): Line[] {
  const items = mergeRemaining(orders);
  const discount = sumMoney(orders.map((order) => order.discount));
  // Fees already stored in the orders win. Only if they add up to 0 is the fee calculated from the
  // restaurant's percentage. Stored fees of 0 and 5 give 5, without a new calculation for the
  // first order.
  const storedFee = sumMoney(orders.map((order) => order.serviceFee));
  const bill = {
    title: `PRE-CONTA MESA ${tableNumber}`,
    itemsHeading: 'ITENS:',
    totalLabel: 'TOTAL:',
    items,
    discount,
    serviceFee: storedFee || serviceFeeOn(subtotalOf(items), { percent: percentOf(restaurant), discount }),
  };
  return layOut(bill, restaurant, columns);
}

interface SelectionCharges {
  includeServiceFee: boolean;
  discount: number;
}

/** The bill for only the items that one guest wants to pay. */
export function selectionBill(
  tableNumber: number,
  selected: PreBillItem[],
  { includeServiceFee, discount }: SelectionCharges,
  restaurant: Restaurant | undefined,
  columns: number,
): Line[] {
  // An amount given with the item is used as it is, even 0. Without one, an item with a unit price
  // of 12.50 including extras and a quantity of 2 costs 25.00.
  const items = selected.map((item) => ({
    name: item.productName,
    quantity: item.quantity,
    amount: item.amount ?? roundToCents(unitPriceWithExtras(item) * item.quantity),
    extras: item.extras ?? [],
  }));
  const bill = {
    title: `PRE-CONTA SELECAO MESA ${tableNumber}`,
    itemsHeading: 'ITENS SELECIONADOS:',
    totalLabel: 'TOTAL SELECAO:',
    items,
    discount,
    serviceFee: includeServiceFee ? serviceFeeOn(subtotalOf(items), { percent: percentOf(restaurant), discount }) : 0,
  };
  return layOut(bill, restaurant, columns);
}

/**
 * Lists what is still to be paid, with equal items of several orders on one line. Items with different extras stay
 * separate.
 */
function mergeRemaining(orders: BillOrder[]): PricedItem[] {
  const merged = new Map<string, PricedItem>();
  for (const item of orders.flatMap((order) => order.items)) {
    const quantity = remainingQuantity(item);
    // A fully paid item must be left out here, or it would appear on the bill with the quantity 0.
    if (quantity === 0) continue;
    const { productId, productName: name, extras } = item;
    const amount = amountFor(item);
    // The quantity of each extra is part of the key, so a pizza with one extra cheese and a pizza
    // with two stay on separate lines.
    const key = JSON.stringify([productId, name, extras.map((extra) => [extra.extraName, extra.quantity])]);
    // Two units for 20.00 in one order and one unit for 10.00 in another become three units for
    // 30.00.
    const before = merged.get(key) ?? { quantity: 0, amount: 0 };
    merged.set(key, { name, extras, quantity: before.quantity + quantity, amount: before.amount + amount });
  }
  return [...merged.values()];
}

const subtotalOf = (items: PricedItem[]): number => sumMoney(items.map(({ amount }) => amount));

const percentOf = (restaurant: Restaurant | undefined): number => restaurant?.serviceFeePercent ?? 0;

function layOut(bill: Bill, restaurant: Restaurant | undefined, columns: number): Line[] {
  const { items, discount, serviceFee } = bill;
  const subtotal = subtotalOf(items);
  const total = amountDue(subtotal, { deliveryFee: 0, serviceFee, discount });
  const lines = [
    restaurantName(restaurant),
    title(bill.title),
    separator('=', columns),
    plain(`DATA: ${printedTime()}`),
    separator('-', columns),
    plain(bill.itemsHeading),
    ...items.flatMap((item) => itemLines(item, columns)),
    separator('-', columns),
    amountLine('SUBTOTAL:', subtotal, columns),
  ];
  if (serviceFee > 0) {
    // A stored fee can exist while the restaurant has no percentage or 0. The label then leaves
    // the percentage out.
    const percent = restaurant?.serviceFeePercent;
    lines.push(amountLine(percent ? `TAXA SERVICO (${percent}%):` : 'TAXA SERVICO:', serviceFee, columns));
  }
  if (discount > 0) lines.push(amountLine('DESCONTO:', discount, columns));
  return [
    ...lines,
    { ...amountLine(bill.totalLabel, total, columns), tall: true },
    separator('=', columns),
    BLANK,
    centred('Este cupom nao e documento fiscal'),
  ];
}
