import type { OrderDetails, OrderLine } from '@shared/channels/orders';
import { formatQuantity } from '@shared/utils/quantity';

import { BLANK, bold, extraLine, type Line, printedShortTime, separator, stripAccents, title, wrapText } from './paper';

/** What to prepare, in letters that are read from across the stove. */
export const kitchenTicket = (order: OrderDetails, columns: number): Line[] => [
  title(`COZINHA #${order.id}`),
  ...scheduleOf(order),
  BLANK,
  ...order.items.flatMap((item) => itemToPrepare(item, columns)),
  separator('-', columns),
];

/** The ticket comes out when the order is confirmed, which may be a day too early to cook it. */
const scheduleOf = ({ orderTiming, deliveryDateTime }: OrderDetails): Line[] =>
  orderTiming === 'SCHEDULED' && deliveryDateTime
    ? [{ text: `AGENDADO: ${printedShortTime(deliveryDateTime)}`, tall: true }]
    : [];

function itemToPrepare({ productName, quantity, extras, notes }: OrderLine, columns: number): Line[] {
  const count = `${formatQuantity(quantity)}x `;
  const nameParts = wrapText(stripAccents(productName), columns - count.length);
  const lines: Line[] = [
    ...nameParts.map((part, index) => ({ text: (index === 0 ? count : ' '.repeat(count.length)) + part, tall: true })),
    ...extras.map((extra) => ({ ...extraLine(extra), bold: true })),
  ];
  if (notes) lines.push(bold(`  *** OBS: ${stripAccents(notes)} ***`));
  return [...lines, BLANK];
}
