import { randomBytes } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { writeFileSync } from 'atomically';

import { userDataFolder } from './paths';

interface Secrets {
  /** Signs the session tokens of staff. */
  jwtSecret: string;
  /**
   * The key that encrypts stored passwords and tokens is made from this salt and the computer's id. If the salt
   * changes, they can't be decrypted any more.
   */
  encryptionSalt: string;
  /** Used instead of the computer's id if that id can't be read. Never change this value. */
  encryptionFallback: string;
}

const file = join(userDataFolder, 'secrets.json');

/**
 * The secrets of this installation. They are made at the first start, and stored in a file that only the user who runs
 * ZarnFood can read.
 */
export const secrets: Readonly<Secrets> = withOverrides(readOwn() ?? makeOwn());

/** Applies the environment variables for the encryption. `JWT_SECRET` is read in `app.config.ts`. */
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
    // A `SyntaxError` means that the file is damaged: new secrets are made. After any other error, the file may be
    // intact, so the start fails, and the file isn't overwritten.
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
