import type { StaffRole, UserRole } from '@shared/types/values';
import { jwtVerify, SignJWT } from 'jose';
import { z } from 'zod';

import { APP_CONFIG } from '../../config/app.config';

/** A user's token names the e-mail, a team member's only the name. */
type Holder = { id: number; email: string; role: UserRole } | { id: number; name: string; role: StaffRole };

const ALGORITHM = 'HS256';
const secret = new TextEncoder().encode(APP_CONFIG.JWT_SECRET);

const payload = z.object({ id: z.number(), email: z.string().optional() });

/** `expiresIn` is a duration such as "24h". */
export function signToken(holder: Holder, expiresIn: string = APP_CONFIG.TOKEN_EXPIRY): Promise<string> {
  return new SignJWT({ ...holder }).setProtectedHeader({ alg: ALGORITHM }).setExpirationTime(expiresIn).sign(secret);
}

/** Fails when the token isn't ours or has expired. */
export async function verifyToken(token: string): Promise<z.infer<typeof payload>> {
  const verified = await jwtVerify(token, secret, { algorithms: [ALGORITHM] });
  return payload.parse(verified.payload);
}
