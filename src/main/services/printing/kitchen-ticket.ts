import type { OrderDetails, OrderLine } from '@shared/channels/orders';
import { platformNumber, withoutPlatformNumber } from '@shared/utils/ifood-order';
import { formatQuantity } from '@shared/utils/quantity';
import { remainingQuantity } from '@shared/utils/table-bill';

import { BLANK, bold, extraLine, type Line, printedShortTime, separator, stripAccents, title, wrapText } from './paper';
import { destinationOf } from './words';

/** The ticket that tells the kitchen what to prepare. Its letters are tall, to be readable from the stove. */
export const kitchenTicket = (order: OrderDetails, columns: number): Line[] => [
  title(`COZINHA #${order.id}`),
  // Print iFood's order number, too. The receipt of an iFood order shows only this number, and staff must match it with
  // the ticket.
  title([destinationOf(order), stripAccents(platformNumber(order.notes))].filter(Boolean).join(' ')),
  ...scheduleOf(order),
  BLANK,
  ...withoutCancelled(order.items).flatMap((item) => itemToPrepare(item, columns)),
  ...remark(withoutPlatformNumber(order.notes)),
  separator('-', columns),
];

/** Returns a line with a scheduled order's time, because its ticket may print a day before the food is needed. */
const scheduleOf = ({ orderTiming, deliveryDateTime }: OrderDetails): Line[] =>
  orderTiming === 'SCHEDULED' && deliveryDateTime
    ? [{ text: `AGENDADO: ${printedShortTime(deliveryDateTime)}`, tall: true }]
    : [];

/** Leaves out cancelled items, but not paid ones: guests may pay before their food is cooked. */
const withoutCancelled = (items: OrderLine[]): OrderLine[] =>
  items
    .map((item) => ({ ...item, quantity: remainingQuantity({ ...item, paidQuantity: 0 }) }))
    .filter(({ quantity }) => quantity > 0);

const remark = (notes: string | null): Line[] => (notes ? [bold(`  *** OBS: ${stripAccents(notes)} ***`)] : []);

function itemToPrepare({ productName, quantity, extras, notes }: OrderLine, columns: number): Line[] {
  const count = `${formatQuantity(quantity)}x `;
  const nameParts = wrapText(stripAccents(productName), columns - count.length);
  return [
    ...nameParts.map((part, index) => ({ text: (index === 0 ? count : ' '.repeat(count.length)) + part, tall: true })),
    ...extras.map((extra) => ({ ...extraLine(extra), bold: true })),
    ...remark(notes),
    BLANK,
  ];
}
