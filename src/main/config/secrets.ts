import { randomBytes } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { writeFileSync } from 'atomically';

import { userDataFolder } from './paths';

interface Secrets {
  /** Signs the session tokens of staff. */
  jwtSecret: string;
  /** If this changes, stored passwords and tokens can't be decrypted any more. */
  encryptionSalt: string;
  /**
   * Part of the encryption key if the computer's id can't be read. If this changes, passwords and tokens stored with
   * that key can't be decrypted any more.
   */
  encryptionFallback: string;
}

const file = join(userDataFolder, 'secrets.json');

/** The secrets of this installation, made at its first start. */
export const secrets: Readonly<Secrets> = withOverrides(readOwn() ?? makeOwn());

/**
 * Environment variables replace the stored encryption secrets. The secret for sign-in tokens is replaced by
 * `JWT_SECRET` in `app.config.ts`.
 */
function withOverrides(own: Secrets): Secrets {
  return {
    ...own,
    encryptionSalt: process.env.ZARNFOOD_ENCRYPTION_SALT || own.encryptionSalt,
    encryptionFallback: process.env.ZARNFOOD_ENCRYPTION_FALLBACK || own.encryptionFallback,
  };
}

function readOwn(): Secrets | undefined {
  if (!existsSync(file)) return undefined;
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as Secrets;
  } catch (error) {
    // Only a damaged file is replaced by new secrets. After any other error, the file may be intact.
    if (error instanceof SyntaxError) return undefined;
    throw error;
  }
}

function makeOwn(): Secrets {
  const made: Secrets = {
    jwtSecret: randomBytes(48).toString('base64url'),
    encryptionSalt: randomBytes(24).toString('base64url'),
    encryptionFallback: randomBytes(48).toString('base64url'),
  };
  writeFileSync(file, JSON.stringify(made, null, 2), { mode: 0o600 });
  return made;
}
