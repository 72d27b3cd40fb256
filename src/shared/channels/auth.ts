import type { Outcome } from '../types/outcome';
import type { StaffRole, UserRole } from '../types/values';

/** Whoever is signed in: a user or, with an empty e-mail, a team member. */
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

/** Which menu holds when an account is connected that has one in the cloud. The other one is replaced. */
export type MenuChoice = 'cloud' | 'local';

/**
 * How the restaurant stands with its cloud account. As long as it isn't connected it works on this computer alone, and
 * every sign-in tries again; where there are two menus, or the cloud's can't be read, its owner has to choose.
 */
export type CloudLink = 'connected' | 'offline' | 'two-menus' | 'unreadable-menu';

export type TokenCheck = { valid: true; user: SessionUser } | { valid: false };

export interface AdminRegistration {
  name: string;
  email: string;
  password: string;
  pin: string;
  /** Whether the account is new to the central server. */
  isRegister: boolean;
}

export interface ProfileChange {
  userId: number;
  name?: string;
  email?: string;
  /** A new password needs the present one. */
  oldPassword?: string;
  newPassword?: string;
}

export interface AuthChannels {
  /** Without `cloud` there was no time to ask it. */
  'auth:login': (credentials: {
    email: string;
    password: string;
    menu?: MenuChoice;
  }) => Session & { cloud?: CloudLink };
  'auth:logout': () => Outcome;
  'auth:validateToken': (request: { token: string }) => TokenCheck;
  'auth:silentLogin': () => Outcome<Session>;
  'auth:changePassword': (change: { userId: number; oldPass: string; newPass: string }) => Outcome;
  /** True as long as nobody can sign in yet: the first-run wizard is due. */
  'auth:checkOnboard': () => boolean;
  'auth:registerAdmin': (registration: AdminRegistration) => Outcome<{ cloud: CloudLink }>;
  /** A new session comes with it: the old one ends with the e-mail or the password that it was made with. */
  'auth:updateProfile': (change: ProfileChange) => Outcome<Session>;

  /** The window's own state, kept outside the database. */
  'store:get': (key: string) => unknown;
  'store:set': (key: string, value: unknown) => Outcome;
  'store:delete': (key: string) => Outcome;
}

export interface AuthEvents {}
