import { transaction } from '@main/db';
import { Refusal } from '@main/utils/errors';
import { extraGroupItems, products } from '@shared/db/schema';
import { CHANGED } from '@shared/types/values';

import type { ListedGroup, ListedOption } from '../../marketplaces/catalogue/listed-menu';
import { NINEFOOD } from '../../marketplaces/catalogue/marketplaces';
import { enqueueSoldOut, tieDish } from '../../marketplaces/catalogue/match-menus';
import { pairByName } from '../../marketplaces/catalogue/product-writer';
import { matchMenuIfQueued } from '../../marketplaces/catalogue/queued-match';
import { lastNumber } from '../../menu/numbers';
import { readExtraGroups } from '../../menu/product-options';
import { notificationsService } from '../../notification.service';
import { UNDECIDED } from '../../sync/adapters/adapter';
import { leaveToStaff, findQueuedMatch } from '../../sync/queued-changes';
import { ninefood, tellStatus } from '../access';
import { fetchMenu, fetchReadableMenu } from './client';
import { isMadeHere, isOurId } from './listing';
import { There } from './there';

/** Before ours goes there. `isGivenUp`: somebody wants ours in its place, whatever it holds. */
export async function recogniseNinefoodMenu({ isGivenUp = false } = {}): Promise<void> {
  if (!findQueuedMatch('ninefood')) return;
  await matchMenuIfQueued(NINEFOOD, async () => {
    const menu = await (isGivenUp ? fetchReadableMenu() : fetchMenu());
    if (ninefood.get()?.lastSyncAt && !isMadeHere(menu)) ninefood.update({ lastSyncAt: null });
    const there = new There(menu);
    if (!isGivenUp) refuseLosses(there);
    return there.listed;
  });
  tellStatus();
}

const ONLY_THERE = 'O 99Food tem pratos ou opções que não estão aqui';
const WHAT_TO_PRESS = 'Nas configurações do 99Food, use "Baixar Catálogo" ou "Subir Catálogo".';

/** Only people know which of the two menus shall stay. They hear of it once, and again after a restart. */
function refuseLosses(there: There): void {
  const losses = findLosses(there);
  const listing = findQueuedMatch('ninefood');
  if (losses.length === 0 || !listing) return;
  // What goes off sale here does so there meanwhile.
  transaction(() => {
    there.known.forEach(tieDish);
    if (listing.status !== 'undecided' && !(listing.changed & CHANGED.status)) enqueueSoldOut(NINEFOOD, there.known);
  });
  leaveToStaff(listing, ONLY_THERE);
  if (listing.status !== 'undecided') {
    const lines = [`Até você escolher, lá só muda o que está à venda. ${WHAT_TO_PRESS}`, ...losses];
    notificationsService.notifyOfMenu(ONLY_THERE, lines, '99Food');
    tellStatus();
  }
  throw new Refusal(`${ONLY_THERE}. ${WHAT_TO_PRESS}`, { code: UNDECIDED });
}

/**
 * What 99Food would no longer have once our menu is there. Where that was made here, what somebody has added on 99Food's own
 * page is taken along, and what is off sale or had its number here before was deleted here.
 */
function findLosses({ known, others, isOurs }: There): string[] {
  const [lastDish, lastOption] = [lastNumber(products), lastNumber(extraGroupItems)];
  const isLost = ({ tie = '', isAvailable }: ListedOption, last: number) =>
    !isOurs || (isOurId(tie) && isAvailable && Number(/\d+/.exec(tie)) > last);
  const hasMore = (groups: ListedGroup[], here: ReturnType<typeof readExtraGroups>) =>
    pairByName(groups, here).some(([{ options }, group]) =>
      pairByName(options, group?.items ?? []).some(([option, item]) => !item && isLost(option, lastOption)),
    );
  const dishes = others.filter((dish) => isLost(dish, lastDish));
  const changed = known.filter(([{ groups }, { id }]) => hasMore(groups, readExtraGroups(id)));
  return [
    ...dishes.map(({ name }) => `${name}: não foi reconhecido no cardápio daqui.`),
    ...changed.map(([{ name }]) => `${name}: tem opções que não estão aqui.`),
  ];
}
