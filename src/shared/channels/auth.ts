import type { Outcome } from '../types/outcome';
import type { StaffRole, UserRole } from '../types/values';

/** The signed-in user. `email` is empty for team members, because they sign in with a PIN. */
export interface SessionUser {
  id: number;
  name: string;
  email: string;
  role: UserRole | StaffRole;
}

export interface Session {
  token: string;
  user: SessionUser;
}

/** Which menu to keep if this computer and the restaurant's cloud account both have one. The other is replaced. */
export type MenuChoice = 'cloud' | 'local';

/**
 * How this computer is connected with the restaurant's cloud account:
 * - `offline`: ZarnFood works on this computer alone, and each sign-in tries to connect again.
 * - `two-menus`: this computer and the cloud both have a menu, and the owner must choose one.
 * - `unreadable-menu`: the cloud's menu can't be read, and the owner must decide whether to replace it.
 */
export type CloudLink = 'connected' | 'offline' | 'two-menus' | 'unreadable-menu';

export type TokenCheck = { valid: true; user: SessionUser } | { valid: false };

export interface AdminRegistration {
  name: string;
  email: string;
  password: string;
  pin: string;
  /** True to create a new cloud account, false to sign in to an existing one. */
  isRegister: boolean;
}

export interface ProfileChange {
  userId: number;
  name?: string;
  email?: string;
  /** The present password. It is required to set a new one. */
  oldPassword?: string;
  newPassword?: string;
}

export interface AuthChannels {
  /**
   * Signs a user in. `cloud` is missing if the cloud hasn't answered in time. ZarnFood then goes on connecting with the
   * cloud in the background.
   */
  'auth:login': (credentials: {
    email: string;
    password: string;
    menu?: MenuChoice;
  }) => Session & { cloud?: CloudLink };
  'auth:logout': () => Outcome;
  'auth:validateToken': (request: { token: string }) => TokenCheck;
  'auth:silentLogin': () => Outcome<Session>;
  'auth:changePassword': (change: { userId: number; oldPass: string; newPass: string }) => Outcome;
  /** True if no user exists yet, so that the first-run wizard must be shown. */
  'auth:checkOnboard': () => boolean;
  'auth:registerAdmin': (registration: AdminRegistration) => Outcome<{ cloud: CloudLink }>;
  /** Returns a new session, because changing the e-mail or the password ends the old one. */
  'auth:updateProfile': (change: ProfileChange) => Outcome<Session>;

  /**
   * These three requests read, store and delete data that the window must remember, such as the session token. This
   * data is stored in a file outside the database.
   */
  'store:get': (key: string) => unknown;
  'store:set': (key: string, value: unknown) => Outcome;
  'store:delete': (key: string) => Outcome;
}

export interface AuthEvents {}
