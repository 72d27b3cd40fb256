import type { Order } from '@shared/types/records';
import type { OrderSource, OrderStatus } from '@shared/types/values';

/** Where the restaurant sells outside its own walls. */
export type OutletName = Exclude<OrderSource, 'counter' | 'manual'>;

/** The outlet itself says no. It may have heard already: soon the order's next status is told all the same. */
export const DECLINED = 'declined_by_outlet';
/** The same from one that certainly hasn't heard yet. */
export const REFUSED = 'refused_by_outlet';

/**
 * What the core tells a place outside, each part only where that place wants to hear it; of the menu's changes it hears
 * through `sync`. Orders and the menu know no channel by name: a channel connects itself, and may then use the core's
 * services in turn.
 */
export interface Outlet {
  /**
   * One of its orders has taken this status. Fails when the outlet doesn't take it: it is told again, without end
   * unless the failure is a refusal with the code `DECLINED` or `REFUSED`.
   */
  pushStatus?: (order: Order, status: OrderStatus) => Promise<void>;
  /** Writes to a customer's phone, once for each name. Fails when the text can't be sent. */
  sendText?: (phone: string, text: string, name: string) => Promise<void>;
  /** Somebody has signed in: the account may have a store there that this computer doesn't know. */
  accountConnected?: () => Promise<unknown>;
  /** Options changed: the outlet counts as behind until its next whole upload. */
  menuIsAhead?: () => void;
}

const outlets = new Map<OutletName, Outlet>();

/** Called by a channel's own service as it is loaded. */
export function connectOutlet(name: OutletName, outlet: Outlet): void {
  outlets.set(name, outlet);
}

export const outletOf = (source: OrderSource): Outlet | undefined => outlets.get(source as OutletName);

export const connectedOutlets = (): Outlet[] => [...outlets.values()];
