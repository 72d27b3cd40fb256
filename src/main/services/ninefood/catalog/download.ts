import { writeSetting } from '@main/db/settings';

import { downloadMenu } from '../../marketplaces/catalogue/download';
import type { ImportedCounts } from '../../marketplaces/catalogue/import';
import { NINEFOOD } from '../../marketplaces/catalogue/marketplaces';
import { findQueuedMatch, removeIfUnchanged } from '../../sync/queued-changes';
import { announceStatus } from '../access';
import { fetchMenu } from './client';
import { toListedMenu } from './listing';
import { refuseWhileProcessing } from './processing';

/** Downloads 99Food's menu. With `wipeLocal` it replaces ZarnFood's, otherwise it is merged into ZarnFood's. */
export async function downloadCatalogFromNinefood({
  wipeLocal,
}: { wipeLocal?: boolean } = {}): Promise<ImportedCounts> {
  const isReplacing = wipeLocal === true;
  const readMenu = async () => {
    refuseWhileProcessing();
    return toListedMenu(await fetchMenu(), { isReplacing });
  };
  const counts = await downloadMenu({ from: NINEFOOD, replace: isReplacing, readMenu });
  // No longer needed: the download has just stored each dish's current id at 99Food in `products`.
  writeSetting('former_99food_items', {});
  // Forget which dishes another menu has replaced: those that 99Food still sells are back on ZarnFood's menu.
  writeSetting('replaced_dishes', []);
  // The download has already matched 99Food's dishes with ZarnFood's, so a queued task to match them is removed.
  const queuedMatch = findQueuedMatch('ninefood');
  if (queuedMatch) removeIfUnchanged([queuedMatch]);
  announceStatus();
  return counts;
}
