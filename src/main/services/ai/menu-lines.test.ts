import { line, openForSales } from '@tests/support/selling';
import { expect, test } from 'vitest';

import { menuService } from '../menu.service';
import { asOnTheMenu, missingChoices } from './menu-lines';

const SIZE = {
  name: 'Tamanho',
  required: true,
  items: [
    { name: 'Pequena (4 fatias)', price: 30 },
    { name: 'Grande (8 fatias)', price: 50 },
  ],
};

test.each([
  ['GRANDE', 'Grande (8 fatias)', 50], // the required size, not "Coca grande"
  ['Pizza pequena', 'Pequena (4 fatias)', 30],
  ['Tamanho: grande', 'Grande (8 fatias)', 50],
  ['Borda requeijao', 'Borda de requeijão', 8],
  ['milho', 'Milho', 2], // the exact name, although "Milho verde" contains the word, too
  ['Coca', 'Coca', 1], // could be either drink
  ['Ovo', 'Ovo', 1], // isn't Ovomaltine
  ['Bebida', 'Bebida', 1], // only names the group
  ['Pizza', 'Pizza', 1], // only names the dish, and not the extra "Massa de pizza"
  ['+', '+', 1],
])('an extra that the AI model calls "%s" at R$ 1 is ordered as "%s" at R$ %d', async (said, name, price) => {
  const { addProduct } = await openForSales();
  const pizza = addProduct();
  const priced = (names: Record<string, number>) =>
    Object.entries(names).map(([each, reais]) => ({ name: each, price: reais }));
  menuService.updateProduct({
    id: pizza.id,
    extraGroups: [SIZE, { name: 'Bebida', items: priced({ 'Coca lata': 7, 'Coca grande': 14 }) }],
    extras: priced({ 'Borda de requeijão': 8, 'Milho verde': 3, Milho: 2, Ovomaltine: 4, 'Massa de pizza': 5 }),
  });
  const ordered = asOnTheMenu({ ...line(pizza), extras: [{ name: said, price: 1, quantity: 1 }] });
  expect(ordered?.extras).toEqual([{ name, price, quantity: 1 }]);
});

test.each<[string, string[], string[], string?]>([
  ['no extras', [], ['Tamanho 1', 'Sabores 2']],
  ['the size and one half', ['Grande', 'Calabresa'], ['Sabores 1']],
  ['the size and two halves', ['Calabresa', 'Margherita', 'Grande'], []],
  ['the size and both halves in one extra', ['Grande', '1/2 Calabresa e 1/2 Margherita'], []],
  ['the size, one half, and the other half in the notes', ['Grande', 'Calabresa'], [], 'com metade Margherita'],
  ['a size that isn’t on the menu', ['Gigante', 'Calabresa', 'Margherita'], ['Tamanho 1']],
])(
  'the AI attendant finds out which required choices are missing in an order: %s',
  async (_case, names, expected, notes) => {
    const { addProduct } = await openForSales();
    const pizza = addProduct();
    const flavours = ['Calabresa', 'Margherita', 'Atum'].map((name) => ({ name, price: 0 }));
    menuService.updateProduct({
      id: pizza.id,
      extraGroups: [
        SIZE,
        { name: 'Sabores', required: true, minSelections: 2, items: flavours },
        { name: 'Molho', items: [] },
      ],
    });
    const extras = names.map((name) => ({ name, price: 0, quantity: 1 }));
    const missing = missingChoices({ ...line(pizza), extras, notes });
    expect(missing.map(({ group, count }) => `${group} ${count}`)).toEqual(expected);
  },
);
