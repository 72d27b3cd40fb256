import { transaction } from '@main/db';
import { readSetting } from '@main/db/settings';
import { Refusal } from '@main/utils/errors';
import { extraGroupItems, products } from '@shared/db/schema';
import { MENU_MATCH } from '@shared/types/values';

import type { ListedGroup, ListedOption, ListedProduct } from '../../marketplaces/catalogue/listed-menu';
import { NINEFOOD } from '../../marketplaces/catalogue/marketplaces';
import { enqueueSoldOut, tieDish } from '../../marketplaces/catalogue/match-menus';
import { pairByName } from '../../marketplaces/catalogue/product-writer';
import { matchMenuIfQueued } from '../../marketplaces/catalogue/queued-match';
import { highestIdEver } from '../../menu/known-ids';
import { readExtraGroups } from '../../menu/product-options';
import { notificationsService } from '../../notification.service';
import { UNDECIDED } from '../../sync/adapters/adapter';
import { findQueuedMatch, leaveToStaff } from '../../sync/queued-changes';
import { ninefood, announceStatus } from '../access';
import { fetchMenu, fetchReadableMenu } from './client';
import { hasOurIdFormat, wasUploadedFromZarnFood } from './listing';
import { MatchedMenu } from './matched-menu';
import { isProcessingMenu, matchAfterProcessing } from './processing';

export async function matchNinefoodMenuIfQueued({ isReplacing = false } = {}): Promise<void> {
  const queuedMatch = findQueuedMatch('ninefood');
  if (!queuedMatch) return;
  const menu = await (isReplacing ? fetchReadableMenu() : fetchMenu());
  // While 99Food processes our first menu, it still lists the store's former one.
  if (isProcessingMenu() && !wasUploadedFromZarnFood(menu)) return matchAfterProcessing(queuedMatch);
  await matchMenuIfQueued(NINEFOOD, async () => {
    // If 99Food's menu no longer has our ids, another menu has replaced ZarnFood's. So ZarnFood's counts as not
    // uploaded.
    if (ninefood.get()?.lastSyncAt && !wasUploadedFromZarnFood(menu)) ninefood.update({ lastSyncAt: null });
    const matchedMenu = new MatchedMenu(menu);
    if (!isReplacing) refuseIfUploadDeletesDishes(matchedMenu);
    return matchedMenu.listed;
  });
  announceStatus();
}

const ONLY_THERE = 'O 99Food tem produtos ou opções que não estão no ZarnFood';
const WHAT_TO_PRESS =
  'Nas configurações do 99Food, "Baixar Catálogo" traz o cardápio do 99Food, e "Subir Catálogo" apaga esse cardápio e envia o do ZarnFood.';

const MOST_NAMES = 3;
const UNTIL_THEN =
  'Até você escolher, o 99Food só recebe o que você ativar ou desativar, e não preços nem produtos novos.';

function refuseIfUploadDeletesDishes(matchedMenu: MatchedMenu): void {
  const losses = findLosses(matchedMenu);
  const queuedMatch = findQueuedMatch('ninefood');
  if (losses.length === 0 || !queuedMatch) return;
  const isFirstRefusal = queuedMatch.status !== 'undecided';
  // Even though the upload is refused, store 99Food's item ids with our dishes: ZarnFood needs them to take sold-out
  // dishes off sale there.
  transaction(() => {
    matchedMenu.matched.forEach(tieDish);
    // After an old backup was restored, dishes may wrongly be marked as sold out here, so 99Food isn't told to stop
    // selling them.
    const isOurMenuOlder = (queuedMatch.changed & MENU_MATCH.isOurMenuOlder) !== 0;
    if (isFirstRefusal && !isOurMenuOlder) enqueueSoldOut(NINEFOOD, matchedMenu.matched);
  });
  leaveToStaff(queuedMatch, ONLY_THERE);
  if (isFirstRefusal) {
    // The list of notices cuts off long texts. So the names of the dishes come first.
    const names = losses.slice(0, MOST_NAMES).join(', ') + (losses.length > MOST_NAMES ? ' e outros' : '');
    const lines = [`Só no 99Food: ${names}.`, WHAT_TO_PRESS, UNTIL_THEN];
    notificationsService.notifyOfMenu(ONLY_THERE, lines, '99Food');
    announceStatus();
  }
  throw new Refusal(`${ONLY_THERE}. ${WHAT_TO_PRESS}`, { code: UNDECIDED });
}

/**
 * Lists dishes and options that uploading our menu would wrongly delete at 99Food. After a first upload, those added
 * there don't count, because uploads keep them.
 */
function findLosses(matchedMenu: MatchedMenu): string[] {
  const { matched, unmatched, wasUploadedFromZarnFood } = matchedMenu;
  const [lastDish, lastOption] = [highestIdEver(products), highestIdEver(extraGroupItems)];
  const isLoss = ({ sourceId = '', isAvailable }: ListedOption, lastOfOurs: number) => {
    if (!wasUploadedFromZarnFood) return true;
    const wasAddedAtNinefood = !hasOurIdFormat(sourceId);
    if (wasAddedAtNinefood) return false;
    const wasProbablyDeletedByStaff = !isAvailable;
    if (wasProbablyDeletedByStaff) return false;
    const wasLostByRestore = Number(/\d+/.exec(sourceId)) > lastOfOurs;
    return wasLostByRestore;
  };
  const losesOptions = (listedGroups: ListedGroup[], ourGroups: ReturnType<typeof readExtraGroups>) =>
    pairByName(listedGroups, ourGroups).some(([{ options }, ourGroup]) =>
      pairByName(options, ourGroup?.items ?? []).some(
        ([option, ourOption]) => !ourOption && isLoss(option, lastOption),
      ),
    );
  const replaced = new Set(readSetting('replaced_dishes'));
  const deleted = new Set(readSetting('deleted_items'));
  const wasReplaced = ({ sourceId }: ListedProduct) => {
    const number = matchedMenu.ourNumberOf(sourceId);
    return number !== undefined && replaced.has(number) && !deleted.has(NINEFOOD.deletedItemKey!(String(number)));
  };
  const lostDishes = unmatched.filter((dish) => wasReplaced(dish) || isLoss(dish, lastDish));
  const incompleteDishes = matched.filter(([{ groups }, { id }]) => losesOptions(groups, readExtraGroups(id)));
  return [...lostDishes.map(({ name }) => name), ...incompleteDishes.map(([{ name }]) => `opções de ${name}`)];
}
