/*
 * Checks `changesOf` and `withChanges` together: two edits start from the same loaded data, and
 * their changes are then applied one after the other. The result must contain both edits.
 */
import { expect, test } from 'vitest';

import { changesOf, withChanges } from './changes';

const loaded = {
  name: 'Pizza',
  price: 40,
  events: { birthdays: true, newOrder: true },
  traits: ['gentil', 'breve'],
  groups: [
    {
      id: 1,
      name: 'Massa',
      items: [
        { id: 7, price: 2 },
        { id: 8, price: 3 },
      ],
    },
    { id: 2, name: 'Borda', items: [] },
  ],
  zones: [{ bairro: 'Centro', taxa: 4 }],
};

test('if staff edit the same data in two windows, saving the second window keeps the changes from the first', () => {
  const [massa, borda] = loaded.groups;
  // " centro" still identifies the zone "Centro", because identities are trimmed and put in lower
  // case. The cast is needed because the new group has no `id` yet.
  const first = changesOf(loaded, {
    ...loaded,
    price: 45,
    events: { ...loaded.events, birthdays: false },
    groups: [{ ...massa!, items: [{ id: 7, price: 2.5 }] }, borda!, { name: 'Ponto', items: [] }],
    zones: [{ bairro: ' centro', taxa: 6 }],
  } as typeof loaded);
  // Changed entries keep their `id`, so that `withChanges` can find them. Item 8 is missing from
  // the edited list, so it is marked as removed.
  expect(first).toEqual({
    price: 45,
    events: { birthdays: false },
    groups: [
      {
        id: 1,
        items: [
          { id: 7, price: 2.5 },
          { id: 8, removed: true },
        ],
      },
      { name: 'Ponto', items: [] },
    ],
    zones: [{ bairro: ' centro', taxa: 6 }],
  });
  // Starts from `loaded`, not from the first edit, so it still has the price 40 and doesn't know
  // "Ponto". Leaving out "Borda" removes it.
  const second = changesOf(loaded, {
    ...loaded,
    name: 'Pizza grande',
    traits: ['breve'],
    groups: [{ ...massa!, name: 'Massas' }],
    zones: [...loaded.zones, { bairro: 'Savassi', taxa: 9 }],
  });

  const now = withChanges(withChanges(loaded, first), second);
  expect(now).toEqual({
    name: 'Pizza grande',
    price: 45,
    events: { birthdays: false, newOrder: true },
    traits: ['breve'],
    groups: [
      { id: 1, name: 'Massas', items: [{ id: 7, price: 2.5 }] },
      { name: 'Ponto', items: [] },
    ],
    zones: [
      { bairro: ' centro', taxa: 6 },
      { bairro: 'Savassi', taxa: 9 },
    ],
  });
});
