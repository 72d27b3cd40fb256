import type { SessionUser } from '@shared/channels/auth';

import { memberId, type Sender } from '../services/orders/order-fields';
import type { CallingWindow } from '../shell/window';

/** Where a request comes from. Every request handler gets this as its first argument. */
export interface Caller {
  /** The window that sent the request. Undefined if it came over the network or from inside the back end. */
  window?: CallingWindow;
  /** The signed-in user, as the session token says. A name in the request's arguments isn't trusted. */
  user: () => Promise<SessionUser | undefined>;
}

/**
 * The name to store with a change: the signed-in user's. `given`, from the request, only counts if nobody is signed in.
 */
export const nameOf = async ({ user }: Caller, given?: string): Promise<string | undefined> =>
  (await user())?.name ?? given;

/**
 * Says whether an order comes over the network, and which waiter sends it. An order from the network can't set its own
 * prices and times.
 */
export const senderOf = async ({ window, user }: Caller): Promise<Sender> => ({
  isOnNetwork: !window,
  waiterId: memberId(await user()),
});

export const NOBODY: Caller = { user: async () => undefined };
