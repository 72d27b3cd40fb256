import type { Session, SessionUser } from '@shared/channels/auth';
import { IpcChannel } from '@shared/types/ipc.types';
import { create } from 'zustand';

import { browserSession } from '../lib/browser-session';

interface AuthState {
  user: SessionUser | null;
  token: string | null;
  /** False until the kept session has been read, or somebody signed in. */
  initialized: boolean;
  /** Whether the session outlives this window. */
  persisted: boolean;

  /** Signs in. Without `persist` nothing that signs in is left for the next start, an older session included. */
  setAuth: (user: SessionUser, token: string, persist?: boolean) => void;
  logout: () => void;
  /** The signed-in user's account has changed: the session goes on under what it is now. */
  renew: (session: Session) => void;
  /** Reads the kept session back. */
  initialize: () => Promise<void>;
}

export const useAuthStore = create<AuthState>()((set, get) => ({
  user: null,
  token: null,
  initialized: false,
  persisted: false,

  setAuth(user, token, persist = false) {
    if (persist) keepSession(user, token);
    else forgetSession();
    set({ user, token, persisted: persist, initialized: true });
  },

  logout() {
    forgetSession();
    set({ user: null, token: null, persisted: false, initialized: true });
  },

  renew({ user, token }) {
    get().setAuth(user, token, get().persisted);
  },

  async initialize() {
    try {
      const { user, token } = await readSession();
      set({ user, token, persisted: Boolean(token), initialized: true });
    } catch (error) {
      console.error('Failed to initialize auth store:', error);
      set({ initialized: true });
    }
  },
}));

useAuthStore.subscribe(({ token }) => {
  if (window.desktop) window.desktop.session = token ?? undefined;
});

// The window goes on without waiting for these writes; one that fails reaches the error tracker by itself.

function keepSession(user: SessionUser, token: string) {
  if (window.desktop) {
    void window.desktop.invoke(IpcChannel.STORE_SET, 'token', token);
    void window.desktop.invoke(IpcChannel.STORE_SET, 'user', user);
  } else {
    browserSession.keep(user, token);
  }
}

function forgetSession() {
  if (window.desktop) {
    // With the token, the back end forgets the saved password too.
    void window.desktop.invoke(IpcChannel.STORE_DELETE, 'token');
    void window.desktop.invoke(IpcChannel.STORE_DELETE, 'user');
  } else {
    browserSession.forget();
  }
}

async function readSession(): Promise<{ user: SessionUser | null; token: string | null }> {
  if (window.desktop) {
    const user = await window.desktop.invoke(IpcChannel.STORE_GET, 'user');
    const token = await window.desktop.invoke(IpcChannel.STORE_GET, 'token');
    return { user: (user as SessionUser | undefined) ?? null, token: (token as string | undefined) ?? null };
  }
  const user = JSON.parse(browserSession.user() ?? 'null') as SessionUser | null;
  return { user, token: browserSession.token() };
}
