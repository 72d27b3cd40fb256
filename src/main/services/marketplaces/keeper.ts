import { decrypt, encrypt } from '@main/utils/crypto';
import { repeat } from '@main/utils/repeat';

import { notificationsService } from '../notification.service';
import type { Integration } from './integration';
import type { Polling } from './polling';

const LOOK_EVERY_MS = 30_000;
const MARK = 'este computador';

/** What the central server keeps of a store bears the mark of the computer that serves it: no other can read it. */
export const makeMark = (): string => encrypt(MARK);

interface Marked {
  keeper?: string | null;
}

/** Undefined where an earlier version left no mark. */
export const keeperOf = ({ keeper }: Marked): 'here' | 'elsewhere' | undefined =>
  keeper ? (decrypt(keeper) === MARK ? 'here' : 'elsewhere') : undefined;

interface Store {
  name: string;
  integration: Integration;
  polling: Polling;
  readCopy: () => Promise<Marked | undefined>;
  /** Leaves this computer's mark there. */
  sign: () => Promise<void>;
}

/** Shows whether another of the restaurant's computers serves the store, and says so once. */
export function noteElsewhere({ name, integration }: Pick<Store, 'name' | 'integration'>, isElsewhere: boolean): void {
  if (integration.noteElsewhere(isElsewhere)) notificationsService.notifyServedElsewhere(name);
}

/** Two computers that both ask for orders would each get a part of them: the one that was chosen last goes on alone. */
export function watchKeeper(store: Store): () => void {
  let wasElsewhere = false;
  return repeat(`quem atende o ${store.name}`, LOOK_EVERY_MS, async () => {
    const isElsewhere = await isServedElsewhere(store);
    // This one's own mark may be on its way.
    if (isElsewhere && wasElsewhere) giveWay(store);
    wasElsewhere = isElsewhere;
  });
}

async function isServedElsewhere({ integration, readCopy, sign }: Store): Promise<boolean> {
  if (!integration.isActive() || !(await integration.ensureValidToken())) return false;
  const copy = await readCopy();
  const keeper = copy && keeperOf(copy);
  if (copy && !keeper) await sign();
  return keeper === 'elsewhere';
}

function giveWay(store: Store): void {
  store.polling.stop();
  store.integration.remove({ isLost: true });
  noteElsewhere(store, true);
}
