import type { SessionUser } from '@shared/channels/auth';

import { memberId, type Sender } from '../services/orders/order-fields';
import type { CallingWindow } from '../shell/window';

/** Where a request comes from. Every request handler gets this as its first argument. */
export interface Caller {
  /** The window that sent the request. Undefined if it came over the network or from inside the back end. */
  window?: CallingWindow;
  /** Returns the signed-in user, according to the session token. Undefined if nobody is signed in. */
  user: () => Promise<SessionUser | undefined>;
}

/**
 * Returns the name to store with a change: the signed-in user's name, or the name from the request (`given`) if nobody
 * is signed in.
 */
export const nameOf = async ({ user }: Caller, given?: string): Promise<string | undefined> =>
  (await user())?.name ?? given;

export const senderOf = async ({ window, user }: Caller): Promise<Sender> => ({
  isOnNetwork: !window,
  waiterId: memberId(await user()),
});

export const NOBODY: Caller = { user: async () => undefined };
