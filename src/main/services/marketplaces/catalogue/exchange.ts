import { Refusal, textFor } from '@main/utils/errors';
import { TaskQueue } from '@main/utils/task-queue';
import type { SyncProgress, SyncProviderName } from '@shared/channels/catalog-sync';

import { announceProgress } from '../../sync/progress';

export type Report = (progress: Pick<SyncProgress, 'step' | 'current' | 'total'>) => void;

let underWay: SyncProviderName | undefined;

/** True while this provider's whole menu is being downloaded or uploaded. */
export const isExchanging = (provider: SyncProviderName): boolean => underWay === provider;

const turns = new TaskQueue();

/**
 * Sends single changes. They wait while a whole menu is downloaded or uploaded, because that menu could overwrite them.
 */
export const betweenExchanges = (provider: SyncProviderName, send: () => Promise<void>): Promise<void> =>
  turns.run(send, provider);

/**
 * Runs `pass`, which downloads or uploads a whole menu, and shows its progress on the screens. Refuses if another
 * exchange is running.
 */
export async function exchangeMenu<Result>(
  provider: SyncProviderName,
  pass: (report: Report) => Promise<Result>,
  /**
   * Returns a text that tells staff what went wrong, such as the dishes that iFood refused. Empty if all went well.
   */
  problemOf: (result: Result) => string = () => '',
): Promise<Result> {
  // A second exchange would read a half-written menu.
  if (underWay) throw new Refusal('O cardápio já está sendo enviado ou importado. Aguarde terminar.');
  underWay = provider;
  const tell = (progress: SyncProgress) => announceProgress(provider, progress);
  try {
    const result = await turns.run(() => pass((progress) => tell({ inProgress: true, ...progress })), provider);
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
