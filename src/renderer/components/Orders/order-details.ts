import type { Customer, Order, OrderItem, OrderItemExtra } from '@shared/types/records';
import { ifoodNumber, sponsorshipsOf } from '@shared/utils/ifood-order';
import { isRecord, parseJson } from '@shared/utils/json';
import { roundToCents } from '@shared/utils/money';
import { isMarketplace } from '@shared/utils/order-totals';
import { unitPriceWithExtras } from '@shared/utils/table-bill';

/** An order for the details dialog. If it comes from a list, its items, their extras or its customer may be missing. */
export interface ShownOrder extends Order {
  items?: ShownLine[];
  customer?: Customer | null;
}
export type ShownLine = OrderItem & { extras?: OrderItemExtra[] };

export interface TimelineStep {
  label: string;
  time: string | null;
  done: boolean;
}

/** The steps of an order's timeline. There is no step for `preparing`, because its time isn't stored. */
export function timelineOf(order: Order): TimelineStep[] {
  const { status, orderType, createdAt, confirmedAt, readyAt, deliveringAt, deliveredAt } = order;
  const isDelivery = orderType === 'delivery';
  const isDelivered = status === 'delivered';
  const step = (label: string, time: string | null, reached = false) => ({ label, time, done: reached || !!time });
  return [
    step('Criado', createdAt),
    step('Confirmado', confirmedAt),
    step('Pronto', readyAt),
    ...(isDelivery ? [step('Despachado', deliveringAt, isDelivered || status === 'delivering')] : []),
    step(isDelivery ? 'Recebido' : 'Entregue', deliveredAt, isDelivered),
  ];
}

/** The progress from 0 to 1. Steps may be skipped, so it is calculated from the last step that is done. */
export function progressOf(steps: TimelineStep[]): number {
  const last = steps.map(({ done }) => done).lastIndexOf(true);
  return Math.max(0, last) / (steps.length - 1);
}

/** The price of a line with its extras. Only marketplaces include the extras in `subtotal`. */
export const lineAmount = (line: ShownLine, source: string): number =>
  (isMarketplace(source) && line.subtotal) || roundToCents(unitPriceWithExtras(line) * line.quantity);

const UNKNOWN_ADDRESS = 'Endereço não identificado';
const LONGEST_PLAIN_ADDRESS = 100;

/** Formats the address stored with an order. Each source stores it in a different format, as JSON or plain text. */
export function formatAddress(snapshot: string | null): string {
  if (!snapshot) return 'Retirada ou Balcão';
  const address = parseJson(snapshot);
  if (address === undefined) return snapshot.slice(0, LONGEST_PLAIN_ADDRESS);
  if (typeof address === 'string') return address || UNKNOWN_ADDRESS;
  const { street, streetName, number, streetNumber, ...place } = isRecord(address) ? address : {};
  const { complement, neighborhood, city, reference } = place;
  const parts = [street || streetName, number || streetNumber, complement, neighborhood, city, reference];
  return parts.filter(Boolean).join(', ') || UNKNOWN_ADDRESS;
}

export interface Subsidy {
  party: string;
  value: number;
}

const PARTIES: Readonly<Record<string, string>> = { MERCHANT: 'LOJA', IFOOD: 'IFOOD' };

export const subsidiesOf = (benefitsDetails: string | null): Subsidy[][] =>
  sponsorshipsOf(benefitsDetails).map((sponsorships) =>
    sponsorships.map(({ name, value }) => ({ party: PARTIES[name] ?? name, value })),
  );

/** The order's number at the platform that it came from. For iFood orders, it is in the notes: "[IFOOD #1234]". */
export function externalNumber({ source, externalId, notes }: Order): string | null {
  if (source !== 'ifood' || !externalId) return externalId;
  return ifoodNumber(notes) ?? externalId.slice(-6); // the whole id is too long to be shown
}
