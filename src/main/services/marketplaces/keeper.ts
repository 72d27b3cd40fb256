import { decrypt, encrypt } from '@main/utils/crypto';
import { Refusal } from '@main/utils/errors';
import { repeat } from '@main/utils/repeat';

import { notificationsService } from '../notification.service';
import type { Integration } from './integration';
import type { Polling } from './polling';

const LOOK_EVERY_MS = 30_000;
const MARK = 'este computador';

/**
 * Returns this computer's mark. It is stored with the store's copy at the central server, and says which computer
 * serves the store. No other computer can decrypt it.
 */
export const makeMark = (): string => encrypt(MARK);

interface Marked {
  keeper?: string | null;
}

/** Undefined if the copy has no mark: then no computer has claimed the store. */
const keeperOf = ({ keeper }: Marked): 'here' | 'elsewhere' | undefined =>
  keeper ? (decrypt(keeper) === MARK ? 'here' : 'elsewhere') : undefined;

interface Store<Copy extends Marked = Marked> {
  name: string;
  integration: Integration;
  /** `hasArrived`: whether this computer's last mark has reached the server. */
  cloudCopy: { hasArrived: boolean | undefined; isUnanswered: boolean };
  readCopy: () => Promise<Copy | undefined>;
  /** Writes this computer's mark to the copy at the central server. */
  sign: () => Promise<void>;
}

/** True if the copy has another computer's mark. In this case, it also updates the screens and notifies staff. */
export function reportIfServedElsewhere(store: Store, copy: Marked | undefined): boolean {
  const isElsewhere = copy !== undefined && keeperOf(copy) === 'elsewhere';
  showServedElsewhere(store, isElsewhere);
  return isElsewhere;
}

/** Shows on the screens whether another computer serves the store. Staff are notified once. */
function showServedElsewhere({ name, integration }: Store, isElsewhere: boolean): void {
  if (integration.setServedElsewhere(isElsewhere)) notificationsService.notifyServedElsewhere(name);
}

/**
 * Reads the store's data from the central server. With them, this computer can take over the store from another one.
 */
export async function readToTakeOver<Copy extends Marked>({ readCopy }: Store<Copy>): Promise<Copy> {
  const copy = await readCopy();
  if (!copy)
    throw new Refusal('Nenhum outro computador está usando a loja. Conecte-a neste computador, nas configurações.');
  return copy;
}

/**
 * Regularly checks whether another computer has taken over the store, and then stops serving it here. If both fetched
 * orders, each would get only a part of them. If the central server couldn't be reached when the program started, this
 * also looks for the restaurant's store again.
 */
export const watchKeeper = (store: Store, polling: Polling, lookForStore: () => Promise<void>): (() => void) =>
  repeat(`quem atende o ${store.name}`, LOOK_EVERY_MS, async () => {
    if (store.cloudCopy.isUnanswered && !store.integration.isActive()) return lookForStore();
    if (!(await isServedElsewhere(store))) return;
    polling.stop();
    store.integration.remove({ isLost: true });
    showServedElsewhere(store, true);
  });

/**
 * True if another computer has taken over the store since. Also called before events are handled, because the other
 * computer never gets an event that this one acknowledges. Writes this computer's mark to the server if it is missing
 * there.
 */
export async function isServedElsewhere({ integration, cloudCopy, readCopy, sign }: Store): Promise<boolean> {
  if (!integration.isActive() || !(await integration.ensureValidToken())) return false;
  // Orders must also come in without a cloud account.
  const copy = await readCopy().catch(() => undefined);
  if (!copy) return false;
  const keeper = keeperOf(copy);
  // The mark is written if the last one got lost, or if there is none yet. A server that stores no marks gets it only
  // once.
  const isUnsigned = keeper ? cloudCopy.hasArrived === false : !cloudCopy.hasArrived;
  if (isUnsigned) await sign();
  return keeper === 'elsewhere' && !isUnsigned;
}
