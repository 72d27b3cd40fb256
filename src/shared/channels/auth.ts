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
 * - `offline`: not connected. Each sign-in tries again.
 * - `two-menus`: the owner must choose between this computer's menu and the cloud's.
 * - `unreadable-menu`: the cloud's menu can't be read, so the owner must decide whether this computer's menu replaces
 *   it.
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
  /** `cloud` is missing if the cloud hasn't answered in time. ZarnFood then connects in the background. */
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

  /** These requests read and write a small file of settings beside the database. */
  'store:get': (key: string) => unknown;
  'store:set': (key: string, value: unknown) => Outcome;
  'store:delete': (key: string) => Outcome;
}

export interface AuthEvents {}
