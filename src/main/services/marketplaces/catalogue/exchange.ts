import { Refusal, textFor } from '@main/utils/errors';
import { Turns } from '@main/utils/turns';
import type { SyncProgress, SyncProviderName } from '@shared/channels/catalog-sync';

import { announceProgress } from '../../sync/progress';

export type Report = (progress: Pick<SyncProgress, 'step' | 'current' | 'total'>) => void;

let underWay: SyncProviderName | undefined;

/** Until it ends, nobody knows which dishes here are the ones there. */
export const isExchanging = (provider: SyncProviderName): boolean => underWay === provider;

const turns = new Turns();

/** For a change on its way to a marketplace whose whole menu must not be read, or replaced, as it was before. */
export const betweenExchanges = (provider: SyncProviderName, send: () => Promise<void>): Promise<void> =>
  turns.take(send, provider);

/**
 * Brings in or sends away a whole menu, and shows the screens how far it is. Never two at once: one would read what the
 * other has half written.
 */
export async function exchangeMenu<Result>(
  provider: SyncProviderName,
  pass: (report: Report) => Promise<Result>,
  /** What of a pass that ended well people should still look at. */
  problemOf: (result: Result) => string = () => '',
): Promise<Result> {
  if (underWay) throw new Refusal('O cardápio já está sendo enviado ou importado. Aguarde terminar.');
  underWay = provider;
  const tell = (progress: SyncProgress) => announceProgress(provider, progress);
  try {
    const result = await turns.take(() => pass((progress) => tell({ inProgress: true, ...progress })), provider);
    const problem = problemOf(result);
    tell({ inProgress: false, success: !problem, ...(problem && { error: problem }) });
    return result;
  } catch (error) {
    tell({ inProgress: false, success: false, error: textFor(error) });
    throw error;
  } finally {
    underWay = undefined;
  }
}
