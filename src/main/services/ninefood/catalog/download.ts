import { Refusal } from '@main/utils/errors';

import { downloadMenu } from '../../marketplaces/catalogue/download';
import { takeFirstLook } from '../../marketplaces/catalogue/first-look';
import type { ImportedCounts } from '../../marketplaces/catalogue/import';
import type { ListedCategory, ListedGroup, ListedOption } from '../../marketplaces/catalogue/listed-menu';
import { NINEFOOD } from '../../marketplaces/catalogue/marketplaces';
import { pairByName } from '../../marketplaces/catalogue/product-writer';
import { findSame } from '../../marketplaces/catalogue/same-dishes';
import { readExtraGroups } from '../../menu/product-options';
import { notificationsService } from '../../notification.service';
import { UNDECIDED } from '../../sync/adapters/adapter';
import { changesFor, settle } from '../../sync/queued-changes';
import { getSettings, ninefood } from '../access';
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
  settle(changesFor('ninefood').filter(({ entityType }) => entityType === 'listing'));
  ninefood.update({ settings: CHOSEN });
  return counts;
}

const CHOSEN = { hasOwnMenu: false, isUndecided: false };

/** Before ours goes there. `isGivenUp`: somebody wants ours in its place, whatever it holds. */
export async function recogniseNinefoodMenu({ isGivenUp = false } = {}): Promise<void> {
  const isNewStore = getSettings().hasOwnMenu;
  const readMenu = async () => {
    const menu = listMenu(await fetchMenu(), false);
    if (!isGivenUp) refuseLosses(menu);
    return menu;
  };
  await takeFirstLook(NINEFOOD, readMenu, { isNewStore });
  if (isNewStore || isGivenUp) ninefood.update({ settings: CHOSEN });
}

const ONLY_THERE = 'O 99Food tem pratos ou opções que não estão aqui';
const WHAT_TO_PRESS = 'Nas configurações do 99Food, use "Baixar Catálogo" ou "Subir Catálogo".';

/** Only people know which of the two menus shall stay. */
function refuseLosses(menu: ListedCategory[]): void {
  const losses = findLosses(menu);
  if (losses.length === 0) return;
  ninefood.update({ settings: { hasOwnMenu: true, isUndecided: true } });
  const lines = [`Até você escolher, nada muda lá. ${WHAT_TO_PRESS}`, ...losses];
  notificationsService.notifyOfMenu(ONLY_THERE, lines, '99Food');
  throw new Refusal(`${ONLY_THERE}. ${WHAT_TO_PRESS}`, { code: UNDECIDED });
}

/** What 99Food would no longer have once our menu is there. */
function findLosses(menu: ListedCategory[]): string[] {
  const { tied, found, unknown, unclear } = findSame(menu, NINEFOOD, { byNumber: true });
  const known = [...tied, ...found];
  const { hasOwnMenu, hadOurs } = getSettings();
  // What went there under a number of ours was deleted here, or has another name by now.
  const isOurs = ({ tie = '' }: ListedOption) => (!hasOwnMenu || hadOurs) && /^(SUB_)?\d+$/.test(tie);
  const hasMore = (groups: ListedGroup[], here: ReturnType<typeof readExtraGroups>) =>
    pairByName(groups, here).some(([{ options }, group]) =>
      pairByName(options, group?.items ?? []).some(([option, item]) => !item && !isOurs(option)),
    );
  const dishes = [...unknown, ...unclear].filter((dish) => !isOurs(dish));
  const changed = known.filter(([{ groups }, { id }]) => hasMore(groups, readExtraGroups(id)));
  return [
    ...dishes.map(({ name }) => `${name}: não foi reconhecido no cardápio daqui.`),
    ...changed.map(([{ name }]) => `${name}: tem opções que não estão aqui.`),
  ];
}
