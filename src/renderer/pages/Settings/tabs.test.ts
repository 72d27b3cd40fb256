/*
 * Checks which settings tab a link opens. `open` reads the `tab` parameter with URLSearchParams
 * and passes it to `findTab`, so both tests cover the decoding and the lookup together.
 */
import { expect, test } from 'vitest';

import { tabPath } from './tab-path';
import { findTab, SETTINGS_GROUPS } from './tabs';

const open = (search: string) => findTab(new URLSearchParams(search).get('tab')).name;

test.each([
  ['', 'Restaurante'],
  ['tab=equipe', 'Equipe & Comanda'],
  ['tab=EQUIPE%20%26%20COMANDA', 'Equipe & Comanda'],
  ['tab=cupons', 'Cardápio Digital & Cupons'],
  ['tab=cardapio', 'Cardápio Digital & Cupons'],
  ['tab=%20Mesas%20', 'Mesas'],
  ['tab=99food', '99Food'],
  ['tab=Opera%25C3%25A7%25C3%25B5es', 'Operações'], // URL-encoded twice
  ['tab=100%25', 'Restaurante'], // decoding "100%" a second time fails
  ['tab=algo', 'Restaurante'],
])('the URL /settings?%s opens the settings tab "%s"', (search, name) => {
  expect(open(search)).toBe(name);
});

test('for each of the 14 settings tabs, tabPath returns a link that opens this tab', () => {
  const names = SETTINGS_GROUPS.flatMap(({ tabs }) => tabs.map(({ name }) => name));
  expect(names).toHaveLength(14);
  // `open` expects the search part alone, so the path and the question mark are cut off first.
  expect(names.map((name) => open(tabPath(name).split('?')[1]!))).toEqual(names);
});
