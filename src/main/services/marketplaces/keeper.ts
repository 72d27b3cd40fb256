import { decrypt, encrypt } from '@main/utils/crypto';
import { Refusal } from '@main/utils/errors';
import { repeat } from '@main/utils/repeat';

import { notificationsService } from '../notification.service';
import type { Integration } from './integration';
import type { Polling } from './polling';

const LOOK_EVERY_MS = 30_000;
const MARK = 'este computador';

/**
 * Returns this computer's mark. The computer that fetches the store's orders writes its mark to the store's copy at the
 * central server. Each computer can decrypt only its own mark, and recognises it by that.
 */
export const makeMark = (): string => encrypt(MARK);

interface Marked {
  keeper?: string | null;
}

/** Says whether the copy at the central server has this computer's mark or another one's. Undefined if it has none. */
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

/** True if the copy has another computer's mark. The screens are updated to show the result. */
export function reportIfServedElsewhere(store: Store, copy: Marked | undefined): boolean {
  const isElsewhere = copy !== undefined && keeperOf(copy) === 'elsewhere';
  showServedElsewhere(store, isElsewhere);
  return isElsewhere;
}

/** Shows on the screens whether another computer fetches the store's orders. Staff are notified once. */
function showServedElsewhere({ name, integration }: Store, isElsewhere: boolean): void {
  if (integration.setServedElsewhere(isElsewhere)) notificationsService.notifyServedElsewhere(name);
}

/**
 * Reads the store's copy from the central server. The copy contains the tokens with which this computer can take over
 * the store. Fails if there is no copy: then no other computer uses the store.
 */
export async function readToTakeOver<Copy extends Marked>({ readCopy }: Store<Copy>): Promise<Copy> {
  const copy = await readCopy();
  if (!copy)
    throw new Refusal('Nenhum outro computador está usando a loja. Conecte-a neste computador, nas configurações.');
  return copy;
}

/**
 * Regularly checks whether another computer has taken over the store. Then this computer disconnects the store: if both
 * fetched orders, each would get only a part of them.
 */
export const watchKeeper = (store: Store, polling: Polling, lookForStore: () => Promise<void>): (() => void) =>
  repeat(`quem atende o ${store.name}`, LOOK_EVERY_MS, async () => {
    // The central server may have a copy with which this computer can connect the store. It didn't answer the last
    // time, so it is asked again.
    if (store.cloudCopy.isUnanswered && !store.integration.isActive()) return lookForStore();
    if (!(await isServedElsewhere(store))) return;
    polling.stop();
    store.integration.remove({ isLost: true });
    showServedElsewhere(store, true);
  });

/**
 * True if another computer has taken over the store. This computer must check that before it acknowledges new events:
 * the marketplace doesn't send an acknowledged event to the other computer. The function also sends this computer's
 * mark to the central server if necessary (see `makeMark`).
 */
export async function isServedElsewhere({ integration, cloudCopy, readCopy, sign }: Store): Promise<boolean> {
  if (!integration.isActive() || !(await integration.ensureValidToken())) return false;
  // Without a cloud account, the copy can't be read. This computer must still fetch orders then.
  const copy = await readCopy().catch(() => undefined);
  if (!copy) return false;
  const keeper = keeperOf(copy);
  // True if this computer's last mark didn't reach the server. The copy may then still have the mark of the computer
  // that fetched the orders before, so this computer sends its mark again.
  const isMarkLost = cloudCopy.hasArrived === false;
  // True if the copy has no mark, and no mark of this computer has reached the server yet. If one has, the server
  // doesn't store marks, and sending another would be useless.
  const isMarkMissing = !keeper && !cloudCopy.hasArrived;
  if (isMarkLost || isMarkMissing) await sign();
  return keeper === 'elsewhere' && !isMarkLost;
}
