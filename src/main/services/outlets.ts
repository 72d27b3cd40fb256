import type { Order } from '@shared/types/records';
import type { OrderSource, OrderStatus } from '@shared/types/values';

/** Where the restaurant sells outside its own walls. */
export type OutletName = Exclude<OrderSource, 'counter' | 'manual'>;

/**
 * What an outlet says to a step of its order. `taken`: there is nothing left to tell. `declined`: no, but it may have
 * taken the same step before. `refused`: no, and it certainly hasn't. `later`: neither yes nor no, but it hasn't now.
 */
export type StatusAnswer = 'taken' | 'declined' | 'refused' | 'later';

/**
 * What the core tells a place outside, each part only where that place wants to hear it; of the menu's changes it hears
 * through `sync`. Orders and the menu know no channel by name: a channel connects itself, and may then use the core's
 * services in turn.
 */
export interface Outlet {
  /**
   * One of its orders has taken this status. Fails when there is no answer: it is told again, without end. After a few
   * noes the order's next status is told all the same.
   */
  pushStatus?: (order: Order, status: OrderStatus) => Promise<StatusAnswer>;
  /** Writes to a customer's phone, once for each name. Fails when the text can't be sent. */
  sendText?: (phone: string, text: string, name: string) => Promise<void>;
  /** Somebody has signed in: the account may have a store there that this computer doesn't know. */
  accountConnected?: () => Promise<unknown>;
  /** Options changed: the outlet counts as behind until its next whole upload. */
  optionsChanged?: () => void;
}

const outlets = new Map<OutletName, Outlet>();

/** Called by a channel's own service as it is loaded. */
export function connectOutlet(name: OutletName, outlet: Outlet): void {
  outlets.set(name, outlet);
}

export const outletOf = (source: OrderSource): Outlet | undefined => outlets.get(source as OutletName);

export const connectedOutlets = (): Outlet[] => [...outlets.values()];
