import type { Order } from '@shared/types/records';
import type { OrderSource, OrderStatus } from '@shared/types/values';

/** An outlet is a place outside the restaurant where customers order: iFood, 99Food, the web menu or WhatsApp. */
export type OutletName = Exclude<OrderSource, 'counter' | 'manual'>;

/**
 * An outlet's answer when it is sent an order's new status.
 * - `accepted`: the outlet has the status now, or needn't get it.
 * - `refused`: the outlet has declined the status.
 * - `unclear`: the outlet has declined the status, perhaps because an earlier request has already set it.
 * - `later`: the outlet can't take the status at the moment.
 */
export type StatusAnswer = 'accepted' | 'refused' | 'unclear' | 'later';

/**
 * An outlet is a place outside the restaurant where customers order, such as iFood or the web menu. This interface has
 * the functions that other services call, for example to send the outlet an order's new status. All are optional.
 *
 * Outlets register themselves with `connectOutlet`. If the services for orders and the menu imported them, there would
 * be an import cycle.
 */
export interface Outlet {
  /** Sends the outlet the new status of one of its orders. If this rejects, it is called again later. */
  pushStatus?: (order: Order, status: OrderStatus) => Promise<StatusAnswer>;
  /**
   * Sends a text to a customer's phone. `name` identifies the text: if a retry sends the same name again, the customer
   * still gets the text only once. Rejects if the text can't be sent.
   */
  sendText?: (phone: string, text: string, name: string) => Promise<void>;
  /**
   * Called after a sign-in to the restaurant's cloud account. iFood and 99Food then check whether a store is already
   * connected to the account.
   */
  accountConnected?: () => Promise<unknown>;
  /**
   * Called when the options of a dish have changed. The outlet then marks its menu as outdated until the whole menu has
   * been uploaded again.
   */
  optionsChanged?: () => void;
}

const outlets = new Map<OutletName, Outlet>();

/** Registers an outlet. For example, the service for iFood calls this when it is loaded. */
export function connectOutlet(name: OutletName, outlet: Outlet): void {
  outlets.set(name, outlet);
}

export const outletOf = (source: OrderSource): Outlet | undefined => outlets.get(source as OutletName);

export const connectedOutlets = (): Outlet[] => [...outlets.values()];
