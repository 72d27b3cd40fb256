import type { Session, SessionUser } from '@shared/channels/auth';
import { IpcChannel } from '@shared/types/ipc.types';
import { create } from 'zustand';

import { browserSession } from '../lib/browser-session';

interface AuthState {
  user: SessionUser | null;
  token: string | null;
  /** False until the stored session has been read, or a user has signed in. */
  initialized: boolean;
  /** True if the session is stored for the next start of the program. */
  persisted: boolean;

  /** Signs a user in. Without `persist`, the session ends with this window. */
  setAuth: (user: SessionUser, token: string, persist?: boolean) => void;
  logout: () => void;
  /** Replaces the session after the signed-in user's account has changed, for example its name or password. */
  renew: (session: Session) => void;
  /** Reads the stored session, if there is one. */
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

// `keepSession` and `forgetSession` don't await their requests, so that signing in and out is immediate. The error
// tracker reports failures.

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
    // When the token is deleted, the back end also deletes the password that it has stored for the automatic sign-in.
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
