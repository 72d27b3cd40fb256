import type { NewOrderLine } from '../channels/orders';

/** Describes a line's dish, extras and note. Only the quantity may differ between lines with the same content. */
export const contentOf = ({ productId, extras = [], notes }: NewOrderLine): string =>
  JSON.stringify([productId, notes, extras.map(({ name, price, quantity }) => `${name}|${price}|${quantity}`).sort()]);
