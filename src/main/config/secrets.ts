import { randomBytes } from 'node:crypto';
import { existsSync, linkSync, readFileSync, unlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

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
export const secrets: Readonly<Secrets> = withOverrides(readOrCreate());

/** The token secret's own variable is read with the rest of the configuration. */
function withOverrides(own: Secrets): Secrets {
  return {
    ...own,
    encryptionSalt: process.env.ZARNFOOD_ENCRYPTION_SALT || own.encryptionSalt,
    encryptionFallback: process.env.ZARNFOOD_ENCRYPTION_FALLBACK || own.encryptionFallback,
  };
}

function readOrCreate(): Secrets {
  if (existsSync(file)) return JSON.parse(readFileSync(file, 'utf8')) as Secrets;
  const made: Secrets = {
    jwtSecret: randomBytes(48).toString('base64url'),
    encryptionSalt: randomBytes(24).toString('base64url'),
    encryptionFallback: randomBytes(48).toString('base64url'),
  };
  const draft = `${file}.${process.pid}`;
  writeFileSync(draft, JSON.stringify(made, null, 2), { mode: 0o600, flush: true });
  try {
    // A link appears whole or not at all, and never replaces: a killed or a doubled first start leaves one good file.
    linkSync(draft, file);
    return made;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    return JSON.parse(readFileSync(file, 'utf8')) as Secrets;
  } finally {
    unlinkSync(draft);
  }
}
