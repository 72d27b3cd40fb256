import type { Order } from '@shared/types/records';
import type { OrderSource, OrderStatus } from '@shared/types/values';

/** An outlet is a place outside the restaurant where customers order: iFood, 99Food, the web menu or WhatsApp. */
export type OutletName = Exclude<OrderSource, 'counter' | 'manual'>;

export type StatusAnswer = 'accepted' | 'refused' | 'refusedOrAlreadySet' | 'tryAgain';

export interface Outlet {
  pushStatus?: (order: Order, status: OrderStatus) => Promise<StatusAnswer>;
  /** Sends a customer a text. A retry must pass the same `textId`, so that the customer gets the text only once. */
  sendText?: (phone: string, text: string, textId: string) => Promise<void>;
  /** Called after a sign-in to the restaurant's cloud account, from which its stores can be connected again. */
  accountConnected?: () => Promise<unknown>;
  /** Called when the options of a dish have changed. 99Food's service then notes that its last upload is outdated. */
  optionsChanged?: () => void;
}

const outlets = new Map<OutletName, Outlet>();

/**
 * Registers an outlet (a marketplace, the web menu or WhatsApp), to be told about changes in ZarnFood. Each outlet's
 * service calls this when it is loaded.
 */
export function connectOutlet(name: OutletName, outlet: Outlet): void {
  outlets.set(name, outlet);
}

export const outletOf = (source: OrderSource): Outlet | undefined => outlets.get(source as OutletName);

export const connectedOutlets = (): Outlet[] => [...outlets.values()];
