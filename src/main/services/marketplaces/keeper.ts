import { decrypt, encrypt } from '@main/utils/crypto';
import { Refusal } from '@main/utils/errors';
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

/** Undefined where there is no mark: nobody holds the store then. */
const keeperOf = ({ keeper }: Marked): 'here' | 'elsewhere' | undefined =>
  keeper ? (decrypt(keeper) === MARK ? 'here' : 'elsewhere') : undefined;

interface Store<Copy extends Marked = Marked> {
  name: string;
  integration: Integration;
  /** `hasArrived`: whether the last mark of this computer has. */
  cloudCopy: { hasArrived: boolean | undefined; isUnanswered: boolean };
  readCopy: () => Promise<Copy | undefined>;
  /** Leaves this computer's mark there. */
  sign: () => Promise<void>;
}

/** Whether another of the restaurant's computers serves the store, of which people hear. */
export function reportIfServedElsewhere(store: Store, copy: Marked | undefined): boolean {
  const isElsewhere = copy !== undefined && keeperOf(copy) === 'elsewhere';
  showServedElsewhere(store, isElsewhere);
  return isElsewhere;
}

/** Shows it, and says so once. */
function showServedElsewhere({ name, integration }: Store, isElsewhere: boolean): void {
  if (integration.setServedElsewhere(isElsewhere)) notificationsService.notifyServedElsewhere(name);
}

/** What this computer needs to serve the store in the other one's place. */
export async function readToTakeOver<Copy extends Marked>({ readCopy }: Store<Copy>): Promise<Copy> {
  const copy = await readCopy();
  if (!copy) throw new Refusal('Nenhum outro computador está com a loja. Vincule-a aqui.');
  return copy;
}

/**
 * Two computers that both ask for orders would each get a part of them: the one that was chosen last goes on alone. Where the
 * program started without internet, the store is still to be looked for.
 */
export const watchKeeper = (store: Store, polling: Polling, lookForStore: () => Promise<void>): (() => void) =>
  repeat(`quem atende o ${store.name}`, LOOK_EVERY_MS, async () => {
    if (store.cloudCopy.isUnanswered && !store.integration.isActive()) return lookForStore();
    if (!(await isServedElsewhere(store))) return;
    polling.stop();
    store.integration.remove({ isLost: true });
    showServedElsewhere(store, true);
  });

/** To be asked before anything is taken in as well: what this computer acknowledges, the other one never hears of. */
export async function isServedElsewhere({ integration, cloudCopy, readCopy, sign }: Store): Promise<boolean> {
  if (!integration.isActive() || !(await integration.ensureValidToken())) return false;
  // Without an account in the cloud, orders come in all the same.
  const copy = await readCopy().catch(() => undefined);
  if (!copy) return false;
  const keeper = keeperOf(copy);
  // A server that keeps no marks isn't sent them again and again.
  const isUnsigned = keeper ? cloudCopy.hasArrived === false : !cloudCopy.hasArrived;
  if (isUnsigned) await sign();
  return keeper === 'elsewhere' && !isUnsigned;
}
