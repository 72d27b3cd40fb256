import { Refusal, textFor } from '@main/utils/errors';
import { TaskQueue } from '@main/utils/task-queue';
import type { SyncProgress, SyncProviderName } from '@shared/channels/catalog-sync';

import { announceProgress } from '../../sync/progress';

export type Report = (progress: Pick<SyncProgress, 'step' | 'current' | 'total'>) => void;

let underWay: SyncProviderName | undefined;

/**
 * True while a marketplace's whole menu is being downloaded or uploaded. The sync queue sends no single changes
 * meanwhile.
 */
export const isExchanging = (provider: SyncProviderName): boolean => underWay === provider;

const turns = new TaskQueue();

/**
 * Sends single changes one after another, and never while a whole menu is being downloaded or uploaded. Otherwise, that
 * menu could overwrite a change that was made after the menu was read.
 */
export const betweenExchanges = (provider: SyncProviderName, send: () => Promise<void>): Promise<void> =>
  turns.run(send, provider);

/**
 * Downloads or uploads a whole menu, and shows the progress on the screens. A second exchange is refused meanwhile: it
 * would read a half-written menu.
 */
export async function exchangeMenu<Result>(
  provider: SyncProviderName,
  pass: (report: Report) => Promise<Result>,
  /**
   * Returns a text that tells staff what went wrong, such as the dishes that iFood refused. Empty if all went well.
   */
  problemOf: (result: Result) => string = () => '',
): Promise<Result> {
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
