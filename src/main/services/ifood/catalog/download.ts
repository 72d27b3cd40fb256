import { transaction } from '@main/db';

import { downloadMenu } from '../../marketplaces/catalogue/download';
import type { ImportedCounts } from '../../marketplaces/catalogue/import';
import { IFOOD } from '../../marketplaces/catalogue/marketplaces';
import { matchMenus } from '../../marketplaces/catalogue/match-menus';
import { matchMenuIfQueued } from '../../marketplaces/catalogue/queued-match';
import { readListedMenu } from './listing';
import type { IfoodMenuCache } from './menu-cache';

/** Downloads iFood's menu and merges it into ZarnFood's. With `wipeLocal`, it replaces ZarnFood's. */
export const downloadCatalogFromIfood = ({ wipeLocal }: { wipeLocal?: boolean } = {}): Promise<ImportedCounts> =>
  downloadMenu({ from: IFOOD, replace: wipeLocal === true, readMenu: () => readListedMenu() });

/**
 * Finds the item at iFood for each of our dishes, and stores the item's id with the dish. Neither menu gets new dishes.
 */
export async function autoMatchCatalog(): Promise<{ matchedCount: number }> {
  const menu = await readListedMenu();
  const { matchedCount } = transaction(() => matchMenus(IFOOD, menu));
  return { matchedCount };
}

export const matchIfoodMenuIfQueued = (menuCache?: IfoodMenuCache): Promise<void> =>
  matchMenuIfQueued(IFOOD, () => readListedMenu(menuCache));
