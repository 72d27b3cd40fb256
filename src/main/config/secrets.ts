import { randomBytes } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { writeFileSync } from 'atomically';

import { userDataFolder } from './paths';

interface Secrets {
  /** Signs the session tokens of users and waiters. */
  jwtSecret: string;
  /** Both belong to the field encryption: what they encrypted is lost when they change. */
  encryptionSalt: string;
  encryptionFallback: string;
}

const file = join(userDataFolder, 'secrets.json');

/** This installation's own secrets, made at its first start and readable by its owner only. */
export const secrets: Readonly<Secrets> = withOverrides(readOwn() ?? makeOwn());

/** The token secret's own variable is read with the rest of the configuration. */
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
    // A file that can't be opened at the moment is still good. A damaged one is lost: people sign in again.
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
