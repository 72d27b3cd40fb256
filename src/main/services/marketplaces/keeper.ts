import { decrypt, encrypt } from '@main/utils/crypto';
import { Refusal } from '@main/utils/errors';
import { repeat } from '@main/utils/repeat';

import { notificationsService } from '../notification.service';
import type { Integration } from './integration';
import type { Polling } from './polling';

const LOOK_EVERY_MS = 30_000;
const THIS_COMPUTER = 'este computador';

export const identifyThisComputer = (): string => encrypt(THIS_COMPUTER);

interface WithKeeper {
  keeper?: string | null;
}

/**
 * Says which computer fetches the store's orders: this one or another. Undefined if the central server doesn't know.
 */
const keeperOf = ({ keeper }: WithKeeper): 'here' | 'elsewhere' | undefined =>
  keeper ? (decrypt(keeper) === THIS_COMPUTER ? 'here' : 'elsewhere') : undefined;

interface Store<Copy extends WithKeeper = WithKeeper> {
  name: string;
  integration: Integration;
  cloudCopy: {
    /** Whether the central server has received the data that this computer sent last. Undefined if none was sent. */
    hasArrived: boolean | undefined;
    /** True if the central server didn't answer the last request for the store's data. */
    isUnanswered: boolean;
  };
  readCopy: () => Promise<Copy | undefined>;
  /** Tells the central server that this computer fetches the store's orders. */
  registerThisComputer: () => Promise<void>;
}

/** True if another computer fetches the store's orders. The screens are updated to show the result. */
export function reportIfServedElsewhere(store: Store, copy: WithKeeper | undefined): boolean {
  const isElsewhere = copy !== undefined && keeperOf(copy) === 'elsewhere';
  showServedElsewhere(store, isElsewhere);
  return isElsewhere;
}

/**
 * Shows on the screens whether another computer fetches the store's orders. Staff are notified when that begins, not at
 * every check.
 */
function showServedElsewhere({ name, integration }: Store, isElsewhere: boolean): void {
  if (integration.setServedElsewhere(isElsewhere)) notificationsService.notifyServedElsewhere(name);
}

/** Reads the store's tokens from the central server, so that this computer can take over the store. */
export async function readToTakeOver<Copy extends WithKeeper>({ readCopy }: Store<Copy>): Promise<Copy> {
  const copy = await readCopy();
  if (!copy)
    throw new Refusal('Nenhum outro computador está usando a loja. Conecte-a neste computador, nas configurações.');
  return copy;
}

export const watchKeeper = (store: Store, polling: Polling, lookForStore: () => Promise<void>): (() => void) =>
  repeat(`quem atende o ${store.name}`, LOOK_EVERY_MS, async () => {
    if (store.cloudCopy.isUnanswered && !store.integration.isActive()) return lookForStore();
    if (!(await isServedElsewhere(store))) return;
    polling.stop();
    store.integration.remove({ isLost: true });
    showServedElsewhere(store, true);
  });

/**
 * True if another computer now fetches this store's orders. Check this before acknowledging events, or that computer
 * would never get them.
 */
export async function isServedElsewhere({
  integration,
  cloudCopy,
  readCopy,
  registerThisComputer,
}: Store): Promise<boolean> {
  if (!integration.isActive() || !(await integration.ensureValidToken())) return false;
  // If the central server can't be asked, for example without a cloud account, this computer keeps fetching the orders.
  const copy = await readCopy().catch(() => undefined);
  if (!copy) return false;
  const keeper = keeperOf(copy);
  const isKeeperOutdated = cloudCopy.hasArrived === false;
  const isKeeperUnknown = !keeper && !cloudCopy.hasArrived;
  if (isKeeperOutdated || isKeeperUnknown) await registerThisComputer();
  return keeper === 'elsewhere' && !isKeeperOutdated;
}
