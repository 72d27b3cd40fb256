/*
 * Turns the AI attendant's context into the flat set of texts that goes to the central server.
 * `buildContextData` gathers the fields, and `draftSoFar` works out the order as it stands, with
 * fee and total. The fee and order type rules are exported, so code that reads the AI's reply can
 * apply the same ones.
 */
import type { OrderDraft } from '@shared/channels/ai';
import type { Restaurant } from '@shared/types/records';
import type { OrderType } from '@shared/types/values';
import { sumMoney } from '@shared/utils/money';
import { linesTotal } from '@shared/utils/order-totals';

import { destinationOf } from '../customers/addresses';
import { type ActiveOrder, type AiContext, DEFAULT_BOT_NAME } from './context-builder';

/**
 * What ZarnFood sends to the central server, which builds the AI attendant's prompt from it. The server defines the
 * fields' names, order and formats.
 */
export interface ContextData {
  aiBotName: string;
  restaurantName: string;
  persona: string;
  aiBotDescription: string;
  customerName: string;
  isFirstContact: string;
  isOpen: string;
  openingHoursSchedule: string;
  deliveryInfo: string;
  menu: string;
  orderData: string;
  activeOrderLine: string;
}

/**
 * The fallbacks use `||`, so an empty text is replaced like a missing one. With no persona and an
 * empty list of personalities, `join` gives '' and the persona becomes "cordial".
 */
export function buildContextData(context: AiContext): ContextData {
  const { restaurant, customer, activeOrder } = context;
  return {
    aiBotName: context.aiBotName || DEFAULT_BOT_NAME,
    restaurantName: restaurant?.name || 'Restaurante',
    persona: restaurant?.aiPersona || context.aiBotPersonalities.join(', ') || 'cordial',
    aiBotDescription: context.aiBotDescription,
    customerName: customer?.name || 'Desconhecido',
    isFirstContact: String(context.isFirstContact),
    isOpen: context.isOpen ? 'ABERTO' : 'FECHADO',
    openingHoursSchedule: context.openingHoursSchedule,
    deliveryInfo: deliveryInfo(restaurant),
    menu: context.menu,
    orderData: JSON.stringify(withCustomerName(draftSoFar(context), customer?.name ?? null)),
    activeOrderLine: activeOrder ? activeOrderLine(activeOrder) : '',
  };
}

/**
 * A fee of 5 and a minimum of 20 give "Delivery: Sim, taxa R$5.00, mín R$20.00". A minimum of 0 is
 * left out.
 */
function deliveryInfo(restaurant: Restaurant | undefined): string {
  if (!restaurant?.deliveryEnabled) return 'Delivery: Não';
  const { deliveryFee, minOrderValue } = restaurant;
  const minimum = minOrderValue ? `, mín R$${minOrderValue.toFixed(2)}` : '';
  return `Delivery: Sim, taxa R$${deliveryFee.toFixed(2)}${minimum}`;
}

/**
 * Puts `customerName` right after `orderType`. `JSON.stringify` writes the keys in the order of
 * this literal, so moving one changes the text that is sent.
 */
const withCustomerName = (
  { orderId, items, orderType, ...rest }: OrderDraft,
  customerName: string | null,
): OrderDraft & { customerName: string | null } => ({ orderId, items, orderType, customerName, ...rest });

/**
 * The order so far. Details that the customer hasn't mentioned get a default, such as the customer's stored address.
 */
export function draftSoFar({ restaurant, sessionState, cart, customerAddresses }: AiContext): OrderDraft {
  const known = sessionState.orderData ?? {};
  // An empty list in the draft counts as known, so the cart is used only if the draft has no list
  // at all.
  const items = known.items ?? cart;
  const orderType = known.orderType ?? usualType(restaurant);
  const subtotal = linesTotal(items);
  // `feeOf` doesn't check whether the restaurant delivers, so that is done here. A draft for
  // delivery costs no fee while delivery is switched off.
  const deliveryFee = restaurant?.deliveryEnabled ? feeOf(orderType, restaurant) : 0;
  // The amounts are worked out again and not taken from the stored draft. Dishes for 40 and a fee
  // of 5 give a total of 45. An empty payment method and change for 0 both become null.
  return {
    orderId: known.orderId ?? null,
    items,
    orderType,
    address: destinationOf(known.address, customerAddresses),
    paymentMethod: known.paymentMethod || null,
    changeFor: known.changeFor || null,
    subtotal,
    deliveryFee,
    total: sumMoney([subtotal, deliveryFee]),
  };
}

/** The type of an order until the customer says whether they want delivery or pickup. */
export const usualType = (restaurant: Restaurant | undefined): 'delivery' | 'pickup' =>
  restaurant?.deliveryEnabled ? 'delivery' : 'pickup';

/**
 * Depends on the order type alone: pickup is free, and an unknown restaurant gives 0.
 */
export const feeOf = (orderType: OrderType, restaurant: Restaurant | undefined): number =>
  orderType === 'delivery' ? (restaurant?.deliveryFee ?? 0) : 0;

const STATUS_LABELS: Record<string, string> = {
  new: 'Novo',
  confirmed: 'Confirmado',
  preparing: 'Em Preparo',
  ready: 'Pronto',
  delivering: 'Saiu para Entrega',
  delivered: 'Entregue',
  cancelled: 'Cancelado',
};

/**
 * A status without a label is returned unchanged.
 */
export const statusLabel = (status: string): string => STATUS_LABELS[status] ?? status;

/** Describes the current order, such as "PEDIDO #42 EM PREPARO, editável: 2x X-Salada, 1x Suco de laranja". */
function activeOrderLine({ id, status, isEditable, items }: ActiveOrder): string {
  const dishes = items.map(({ quantity, productName }) => `${quantity}x ${productName}`).join(', ');
  return `PEDIDO #${id} ${statusLabel(status).toUpperCase()}, ${isEditable ? 'editável' : 'NÃO editável'}: ${dishes}`;
}
