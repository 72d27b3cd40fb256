import type { SessionUser } from '@shared/channels/auth';

import type { CallingWindow } from '../shell/window';

/** Where a request comes from: the first thing that its handler is given. */
export interface Caller {
  /** The window that asks. None where the request comes over the network or from inside the back end. */
  window?: CallingWindow;
  /** Whoever is signed in there, as the session says, whatever name stands in the request. */
  user: () => Promise<SessionUser | undefined>;
}

export const NOBODY: Caller = { user: async () => undefined };
