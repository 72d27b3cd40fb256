import type { SessionUser } from '@shared/channels/auth';

import { memberId, type Sender } from '../services/orders/order-fields';
import type { CallingWindow } from '../shell/window';

/** Where a request comes from: the first thing that its handler is given. */
export interface Caller {
  /** The window that asks. None where the request comes over the network or from inside the back end. */
  window?: CallingWindow;
  /** Whoever is signed in there, as the session says, whatever name stands in the request. */
  user: () => Promise<SessionUser | undefined>;
}

/** Who is written down. A name in the request counts only where nobody is signed in. */
export const nameOf = async ({ user }: Caller, given?: string): Promise<string | undefined> =>
  (await user())?.name ?? given;

/** Whose orders these are, and what may be said of them. */
export const senderOf = async ({ window, user }: Caller): Promise<Sender> => ({
  isOnNetwork: !window,
  waiterId: memberId(await user()),
});

export const NOBODY: Caller = { user: async () => undefined };
