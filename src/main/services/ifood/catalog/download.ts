import { transaction } from '@main/db';

import { downloadMenu } from '../../marketplaces/catalogue/download';
import { takeFirstLook } from '../../marketplaces/catalogue/first-look';
import type { ImportedCounts } from '../../marketplaces/catalogue/import';
import { IFOOD } from '../../marketplaces/catalogue/marketplaces';
import { recognise } from '../../marketplaces/catalogue/recognise';
import { readListedMenu } from './listing';
import type { IfoodMenuThere } from './menu-there';

/** Brings iFood's menu here. With `wipeLocal` it takes the place of ours. */
export const downloadCatalogFromIfood = ({ wipeLocal }: { wipeLocal?: boolean } = {}): Promise<ImportedCounts> =>
  downloadMenu({ from: IFOOD, replace: wipeLocal === true, readMenu: () => readListedMenu() });

/** Ties the menu here to iFood's again. There, only a price changes that somebody has set here for iFood. */
export async function autoMatchCatalog(): Promise<{ matchedCount: number }> {
  const menu = await readListedMenu();
  const { matchedCount } = transaction(() => recognise(IFOOD, menu));
  return { matchedCount };
}

export const recogniseIfoodMenu = (there?: IfoodMenuThere): Promise<void> =>
  takeFirstLook(IFOOD, () => readListedMenu(there));
