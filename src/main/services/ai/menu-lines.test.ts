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

const priced = (names: Record<string, number>) => Object.entries(names).map(([name, price]) => ({ name, price }));

test.each([
  ['Pequena', 0, 'Pequena (4 fatias)', 30],
  ['Tamanho: pequena', 0, 'Pequena (4 fatias)', 30],
  ['GRANDE', 0, 'Grande (8 fatias)', 50], // "Coca grande" isn't a required choice
  ['Grande', 14, 'Coca grande', 14],
  ['milho', 0, 'Milho', 2], // the exact name, although "Milho verde" contains the word, too
  ['Borda catupiry', 0, 'Borda de catupiry', 8],
  ['Catupiry', 0, 'Catupiry', 0], // part of the pizza, not its border
  ['Com gelo', 0, 'Com gelo', 0], // isn't "Sem gelo"
  ['Bebida coca lata', 7, 'Coca lata', 7],
  ['Bacon extra', 4, 'Bacon extra', 4], // isn't "Queijo extra"
  ['Queijo', 3, 'Queijo', 3], // isn't "Queijo extra" either, which has another price
  ['Ovo', 0, 'Ovo', 0], // isn't Ovomaltine
  ['Bebida', 0, 'Bebida', 0], // only names the group
  ['+', 1, '+', 1],
])(
  'an extra that the AI model calls "%s" at R$ %d is ordered as "%s" at R$ %d',
  async (said, price, name, menuPrice) => {
    const { addProduct } = await openForSales();
    const pizza = addProduct();
    menuService.updateProduct({
      id: pizza.id,
      extraGroups: [SIZE, { name: 'Bebida', items: priced({ 'Coca lata': 7, 'Coca grande': 14 }) }],
      extras: priced({
        'Borda de catupiry': 8,
        'Queijo extra': 9,
        'Milho verde': 3,
        Milho: 2,
        Ovomaltine: 4,
        'Sem gelo': 0,
      }),
    });
    const ordered = asOnTheMenu({ ...line(pizza), extras: [{ name: said, price, quantity: 1 }] });
    expect(ordered?.extras).toEqual([{ name, price: menuPrice, quantity: 1 }]);
  },
);

test.each<[string, Record<string, number>, string[], string?]>([
  ['nothing is chosen', {}, ['Tamanho', 'Sabor', 'Borda']],
  ['only the size is chosen', { 'Grande (8 fatias)': 50 }, ['Sabor']], // the border isn't marked as required
  ['both are chosen', { 'Grande (8 fatias)': 50, Calabresa: 0 }, []],
  ['the flavour is called otherwise', { 'Grande (8 fatias)': 50, '1/2 Calabresa e 1/2 Atum': 0 }, []],
  ['the flavour is in the notes', { 'Grande (8 fatias)': 50 }, [], 'de calabresa'],
  ['an unknown size costs nothing', { Gigante: 0 }, ['Tamanho', 'Borda']],
  ['an unknown size has a price', { Gigante: 60, Calabresa: 0 }, []],
])('the AI attendant finds the missing choices of a pizza: %s', async (_case, chosen, expected, notes) => {
  const { addProduct } = await openForSales();
  const pizza = addProduct({ price: 0 });
  menuService.updateProduct({
    id: pizza.id,
    extraGroups: [
      SIZE,
      { name: 'Sabor', required: true, items: priced({ Calabresa: 0, Atum: 0 }) },
      { name: 'Borda', minSelections: 1, items: priced({ Cheddar: 8 }) },
      { name: 'Molho', required: true, items: [] },
      { name: 'Azeitona', required: true, items: priced({ 'Com azeitona': 0, 'Sem azeitona': 0 }) },
    ],
  });
  const extras = priced(chosen).map((extra) => ({ ...extra, quantity: 1 }));
  expect(missingChoices({ ...line(pizza), extras, notes }).map(({ group }) => group)).toEqual(expected);
});
