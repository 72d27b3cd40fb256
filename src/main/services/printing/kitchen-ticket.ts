import type { OrderDetails, OrderLine } from '@shared/channels/orders';
import { platformNumber, withoutPlatformNumber } from '@shared/utils/ifood-order';
import { formatQuantity } from '@shared/utils/quantity';
import { remainingQuantity } from '@shared/utils/table-bill';

import { BLANK, bold, extraLine, type Line, printedShortTime, separator, stripAccents, title, wrapText } from './paper';
import { destinationOf } from './words';

/** What to prepare, in letters that are read from across the stove. */
export const kitchenTicket = (order: OrderDetails, columns: number): Line[] => [
  title(`COZINHA #${order.id}`),
  // An iFood order's receipt has only iFood's number: whoever packs finds it by that.
  title([destinationOf(order), stripAccents(platformNumber(order.notes))].filter(Boolean).join(' ')),
  ...scheduleOf(order),
  BLANK,
  ...toPrepare(order.items).flatMap((item) => itemToPrepare(item, columns)),
  ...remark(withoutPlatformNumber(order.notes)),
  separator('-', columns),
];

/** The ticket comes out when the order is confirmed, which may be a day too early to cook it. */
const scheduleOf = ({ orderTiming, deliveryDateTime }: OrderDetails): Line[] =>
  orderTiming === 'SCHEDULED' && deliveryDateTime
    ? [{ text: `AGENDADO: ${printedShortTime(deliveryDateTime)}`, tall: true }]
    : [];

/** Guests may have sent something back before the ticket came out. */
const toPrepare = (items: OrderLine[]): OrderLine[] =>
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
