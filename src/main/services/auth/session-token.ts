import { createHash } from 'node:crypto';

import { db } from '@main/db';
import { messageOf } from '@main/utils/errors';
import type { SessionUser, TokenCheck } from '@shared/channels/auth';
import { users, waiters } from '@shared/db/schema';
import type { StaffRole, UserRole } from '@shared/types/values';
import { eq } from 'drizzle-orm';
import { decodeJwt, jwtVerify, SignJWT } from 'jose';
import { z } from 'zod';

import { APP_CONFIG } from '../../config/app.config';
import { loggerService } from '../logger.service';

/** The person that a token is for: a user, who signs in by e-mail, or a team member, who signs in with a PIN. */
type Holder = { id: number; email: string; role: UserRole } | { id: number; name: string; role: StaffRole };

const ALGORITHM = 'HS256';
const secret = new TextEncoder().encode(APP_CONFIG.JWT_SECRET);

const payload = z.object({ id: z.number(), email: z.string().optional(), signedInBy: z.string().optional() });

export function signToken(holder: Holder, expiresIn: string = APP_CONFIG.TOKEN_EXPIRY): Promise<string> {
  const person = 'email' in holder ? findUser(holder.id) : findTeamMember(holder.id);
  return new SignJWT({ ...holder, signedInBy: person?.signedInBy })
    .setProtectedHeader({ alg: ALGORITHM })
    .setExpirationTime(expiresIn)
    .sign(secret);
}

/** How long a team member's token is valid after they have entered their PIN. */
export const SHIFT = '24h';
const HALF_A_SHIFT_S = 12 * 60 * 60;

export async function renewShift(token: string, { id, name, role, email }: SessionUser): Promise<string | undefined> {
  const { exp = 0 } = decodeJwt(token);
  if (email || exp - Date.now() / 1000 > HALF_A_SHIFT_S) return undefined;
  return signToken({ id, name, role: role as StaffRole }, SHIFT);
}

export async function validateToken(token: string, options?: { evenExpired: boolean }): Promise<TokenCheck> {
  try {
    const { id, user } = await verifyToken(token, options);
    // Success isn't logged, because the token of each phone on the network is checked every few seconds.
    if (user) return { valid: true, user };
    loggerService.warn('Auth', `Usuário/Garçom não encontrado para ID: ${id}`);
  } catch (error) {
    loggerService.warn('Auth', `Falha na validação do token: ${messageOf(error)}`);
  }
  return { valid: false };
}

async function verifyToken(token: string, { evenExpired = false } = {}): Promise<{ id: number; user?: SessionUser }> {
  const clockTolerance = evenExpired ? '100 years' : 0;
  const verified = await jwtVerify(token, secret, { algorithms: [ALGORITHM], clockTolerance });
  const { id, email = '', signedInBy } = payload.parse(verified.payload);
  const person = email ? findUser(id) : findTeamMember(id);
  const holds = person?.active && person.user.email === email && person.signedInBy === signedInBy;
  return { id, user: holds ? person.user : undefined };
}

function findUser(userId: number) {
  const row = db.select().from(users).where(eq(users.id, userId)).get();
  if (!row) return undefined;
  const { id, name, email, role, active, passwordHash } = row;
  return { user: { id, name, email, role }, active, signedInBy: fingerprint(passwordHash) };
}

function findTeamMember(memberId: number) {
  const row = db.select().from(waiters).where(eq(waiters.id, memberId)).get();
  if (!row) return undefined;
  const { id, name, role, active, pin } = row;
  return { user: { id, name, email: '', role }, active, signedInBy: fingerprint(pin) };
}

/** Tokens contain this value. It changes with the password or PIN, which makes older tokens invalid. */
const fingerprint = (hash: string): string => createHash('sha256').update(hash).digest('base64url').slice(0, 16);
