import type { Customer, Order, OrderItem, OrderItemExtra } from '@shared/types/records';
import { ifoodNumber, sponsorshipsOf } from '@shared/utils/ifood-order';
import { isRecord, parseJson } from '@shared/utils/json';
import { roundToCents } from '@shared/utils/money';
import { isMarketplace } from '@shared/utils/order-totals';
import { unitPriceWithExtras } from '@shared/utils/table-bill';

/** An order in full, or as much of it as a list holds. */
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

/** Preparing has no time of its own, and what was cancelled shows how far it had come. */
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

/** How much of the way lies behind, from 0 to 1: steps may be skipped, so the last one done counts. */
export function progressOf(steps: TimelineStep[]): number {
  const last = steps.map(({ done }) => done).lastIndexOf(true);
  return Math.max(0, last) / (steps.length - 1);
}

/** A marketplace's amount holds the extras already; some lines have none. */
export const lineAmount = (line: ShownLine, source: string): number =>
  (isMarketplace(source) && line.subtotal) || roundToCents(unitPriceWithExtras(line) * line.quantity);

const UNKNOWN_ADDRESS = 'Endereço não identificado';
const LONGEST_PLAIN_ADDRESS = 100;

/** The address as it was when the order was made. Every channel stores it in a form of its own. */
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

/** What the platform's customers and couriers call the order. */
export function externalNumber({ source, externalId, notes }: Order): string | null {
  if (source !== 'ifood' || !externalId) return externalId;
  return ifoodNumber(notes) ?? externalId.slice(-6);
}
