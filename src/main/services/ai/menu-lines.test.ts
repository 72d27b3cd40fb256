import { line, openForSales } from '@tests/support/selling';
import { expect, test } from 'vitest';

import { menuService } from '../menu.service';
import { asOnTheMenu } from './menu-lines';

const SIZE = {
  name: 'Tamanho',
  required: true,
  items: [
    { name: 'Pequena (4 fatias)', price: 30 },
    { name: 'Grande (8 fatias)', price: 50 },
  ],
};

test.each([
  ['GRANDE', 'Grande (8 fatias)', 50],
  ['Tamanho: grande', 'Grande (8 fatias)', 50],
  ['Borda requeijao', 'Borda de requeijão', 8],
  ['milho', 'Milho', 2], // the exact name, although "Milho verde" contains the word, too
  ['Coca', 'Coca', 1], // could be either drink
  ['Ovo', 'Ovo', 1], // isn't Ovomaltine
  ['Bebida', 'Bebida', 1], // only names the group
  ['+', '+', 1],
])('an extra that the AI model calls "%s" at R$ 1 is ordered as "%s" at R$ %d', async (said, name, price) => {
  const { addProduct } = await openForSales();
  const pizza = addProduct();
  const priced = (names: Record<string, number>) =>
    Object.entries(names).map(([each, reais]) => ({ name: each, price: reais }));
  menuService.updateProduct({
    id: pizza.id,
    extraGroups: [SIZE, { name: 'Bebida', items: priced({ 'Coca lata': 7, 'Coca 2 litros': 14 }) }],
    extras: priced({ 'Borda de requeijão': 8, 'Milho verde': 3, Milho: 2, Ovomaltine: 4 }),
  });
  const ordered = asOnTheMenu({ ...line(pizza), extras: [{ name: said, price: 1, quantity: 1 }] });
  expect(ordered?.extras).toEqual([{ name, price, quantity: 1 }]);
});
