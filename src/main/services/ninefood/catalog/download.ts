import { downloadMenu } from '../../marketplaces/catalogue/download';
import type { ImportedCounts } from '../../marketplaces/catalogue/import';
import { NINEFOOD } from '../../marketplaces/catalogue/marketplaces';
import { findQueuedMatch, settle } from '../../sync/queued-changes';
import { tellStatus } from '../access';
import { fetchMenu } from './client';
import { listMenu } from './listing';

/** Brings 99Food's menu here. With `wipeLocal` it takes the place of ours. */
export async function downloadCatalogFromNinefood({
  wipeLocal,
}: { wipeLocal?: boolean } = {}): Promise<ImportedCounts> {
  const replace = wipeLocal === true;
  const readMenu = async () => listMenu(await fetchMenu(), replace);
  const counts = await downloadMenu({ from: NINEFOOD, replace, readMenu });
  // All that is there is here now.
  const listing = findQueuedMatch('ninefood');
  if (listing) settle([listing]);
  tellStatus();
  return counts;
}
