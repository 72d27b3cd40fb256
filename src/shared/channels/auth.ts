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
  'auth:login': (credentials: { email: string; password: string }) => Session;
  'auth:logout': () => Outcome;
  'auth:validateToken': (request: { token: string }) => TokenCheck;
  'auth:silentLogin': () => Outcome<Session>;
  'auth:changePassword': (change: { userId: number; oldPass: string; newPass: string }) => Outcome;
  /** True as long as nobody can sign in yet: the first-run wizard is due. */
  'auth:checkOnboard': () => boolean;
  'auth:registerAdmin': (registration: AdminRegistration) => Outcome;
  'auth:updateProfile': (change: ProfileChange) => Outcome<{ user: SessionUser }>;

  /** The window's own state, kept outside the database. */
  'store:get': (key: string) => unknown;
  'store:set': (key: string, value: unknown) => Outcome;
  'store:delete': (key: string) => Outcome;
}

export interface AuthEvents {}
