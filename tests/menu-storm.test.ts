/*
 * Edits a restaurant's menu at random while uploads to iFood, 99Food and the web menu fail and the
 * hub is killed twice, then checks that all three show the same menu again. Each round may set up
 * failures, makes four edits and waits before a possible power cut. At the end the failures are
 * lifted and the hub restarts. Our menu and the three copies are then turned into lines of the
 * same form, so that they can be compared as sorted lists despite their different formats.
 */
import { setTimeout as wait } from 'node:timers/promises';

import { expect, test, vi } from 'vitest';

import { seededChance } from './support/chance';
import { startHub } from './support/hub';
import { openAtMarketplaces } from './support/marketplaces';
import { connect } from './support/restaurant';

const ROUNDS = 12;
const POWER_CUTS = [4, 8];
vi.setConfig({ testTimeout: 180_000 });

test('iFood, 99Food and the web menu match our menu again after failed requests and power cuts', async () => {
  const { ifood, ninefood, central, options, ...restaurant } = await openAtMarketplaces();
  let { hub, ask } = restaurant;

  const chance = seededChance(7);
  // An empty list would give undefined despite the type, which is why a first dish is created
  // before the rounds start.
  const pick = <Entry>(list: Entry[]): Entry => list[Math.floor(chance() * list.length)]!;
  // Gives 10 to 99.9 in steps of 0.1: a draw of 0.5 becomes 10 + 450 / 10 = 55.
  const price = () => 10 + Math.floor(chance() * 900) / 10;
  const categoryIds: number[] = [];
  // Created one after another, so that a category's place in `categoryIds` equals its place in
  // this list of names. The comparison below uses that place as the category's common key.
  for (const name of ['Pizzas', 'Massas', 'Bebidas']) categoryIds.push((await ask('menu:createCategory', { name })).id);
  let dishes = 0;
  // The running number keeps names unique even after deletions, and the one group with one option
  // is what `edit` and the three readers take by index 0.
  const create = () =>
    ask('menu:createProduct', {
      categoryId: pick(categoryIds),
      name: `Prato ${++dishes}`,
      price: price(),
      extraGroups: [{ name: 'Tamanho', items: [{ name: 'Grande', price: 5 }] }],
    });

  async function edit(): Promise<void> {
    const menu = await ask('menu:getProducts');
    const { id, available } = pick(menu);
    const luck = chance();
    // With fewer than four dishes the edit is always a new dish, so deletions can't empty the
    // menu. Otherwise the draw picks the edit: 0.6 is not below 0.55 but is below 0.7, so it
    // toggles availability.
    if (luck < 0.25 || menu.length < 4) await create();
    else if (luck < 0.55) await ask('menu:updateProduct', { id, price: price() });
    else if (luck < 0.7) await ask('menu:toggleProductAvailability', { id, available: !available });
    else if (luck < 0.8) await ask('menu:updateProduct', { id, categoryId: pick(categoryIds) });
    else if (luck < 0.9) await ask('menu:deleteProduct', id);
    else {
      const { extraGroups } = (await ask('menu:getProduct', id))!;
      await ask('menu:updateExtraItem', { id: extraGroups[0]!.items[0]!.id, price: price() });
    }
  }

  async function loseThePower() {
    await hub.kill();
    hub = await startHub(options);
    ask = await connect(hub);
  }

  await create();
  for (let round = 1; round <= ROUNDS; round++) {
    // The failures are set before the edits, so that the uploads those edits cause can run into
    // them.
    if (chance() < 0.5) ifood.behave('/catalog/*', 'fail', 3);
    if (chance() < 0.5) ninefood.behave('/v3/item/*', 'fail', 2);
    if (chance() < 0.5) central.behave('/sync/catalog', 'fail', 1);
    for (let number = 0; number < 4; number++) await edit();
    await wait(1500);
    if (POWER_CUTS.includes(round)) await loseThePower();
  }
  for (const [peer, path] of [
    [ifood, '/catalog/*'],
    [ninefood, '/v3/item/*'],
    [central, '/sync/catalog'],
  ] as const) {
    peer.behave(path, 'ok');
  }
  await loseThePower(); // after a start, queued changes are sent at once instead of at their next retry

  /** Each dish as one line: its name, price, whether it is on sale, its category, and its option's price. */
  const ourMenu = await Promise.all(
    (await ask('menu:getProducts')).map(async ({ id, name, price: reais, available, categoryId }) => {
      const { extraGroups } = (await ask('menu:getProduct', id))!;
      return [name, reais, available, categoryIds.indexOf(categoryId), extraGroups[0]!.items[0]!.price].join(' ');
    }),
  );
  // Each name is two words, so the first two parts of a line give it back: 'Prato 3 55 true 1 5'
  // becomes 'Prato 3'.
  const names = new Set(ourMenu.map((dish) => dish.split(' ').slice(0, 2).join(' ')));
  /** Whether a listed dish counts: one that was deleted in ZarnFood may still be listed if it is off sale. */
  const isKnown = (name: string, isOnSale: boolean) => isOnSale || names.has(name);

  // iFood's categories are matched by name, the other two by our category id. All three end up as
  // the same position, such as 1 for 'Massas'.
  const atIfood = () =>
    ifood.catalog.categories.flatMap(({ name: category, items }) =>
      items
        .filter(({ name, status }) => isKnown(name, status === 'AVAILABLE'))
        .map(({ name, price: { value } = {}, status, optionGroups }) =>
          [
            name,
            value,
            status === 'AVAILABLE',
            ['Pizzas', 'Massas', 'Bebidas'].indexOf(category),
            optionGroups[0]!.options[0]!.price!.value,
          ].join(' '),
        ),
    );
  // 99Food keeps prices in cents, so 5500 becomes 55, and writes 'on sale' as status 1. Items,
  // categories and option groups are separate lists, which have to be joined by their ids.
  const atNinefood = () => {
    const { items, categories, modifier_groups: groups } = ninefood.catalog.menu;
    return items
      .filter((item) => item.is_sold_separately && isKnown(item.item_name, item.status === 1))
      .map((item) => {
        // The link runs from the category to its items. An item in no category gets position -1,
        // which matches none of our lines and so fails the comparison.
        const category = categories.find(({ app_item_ids }) => app_item_ids.includes(item.app_item_id));
        const group = groups.find(({ app_modifier_group_id: id }) => item.app_modifier_group_ids?.includes(id));
        return [
          item.item_name,
          item.price / 100,
          item.status === 1,
          categoryIds.indexOf(Number(category?.app_category_id)),
          group!.app_mg_items[0]!.price / 100,
        ].join(' ');
      });
  };
  // Unlike the two readers above, this one doesn't filter: a dish deleted in ZarnFood must be gone
  // from the web menu, even if it is off sale.
  const onTheWeb = () =>
    central.webMenu.catalogue!.categories.flatMap(({ localId, products }) =>
      products.map(({ name, price: reais, active, extraGroupsJson }) => {
        const [group] = JSON.parse(extraGroupsJson!) as { items: { price: number }[] }[];
        return [name, reais, active, categoryIds.indexOf(Number(localId)), group!.items[0]!.price].join(' ');
      }),
    );

  // Each poll calls the reader again, so the uploads may still be arriving while the test waits,
  // up to 60 seconds per platform.
  for (const readPlatformMenu of [onTheWeb, atIfood, atNinefood]) {
    await expect
      .poll(() => readPlatformMenu().toSorted(), { timeout: 60_000, interval: 500 })
      .toEqual(ourMenu.toSorted());
  }
  await hub.stop();
  await Promise.all([ifood.close(), ninefood.close(), central.close()]);
});
