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
  ['Grande', 14, 'Grande', 14], // isn't "Coca grande" either
  ['milho', 0, 'Milho', 2], // the exact name, although "Milho verde" contains the word, too
  ['Borda catupiry', 0, 'Borda de catupiry', 8],
  ['Catupiry', 0, 'Catupiry', 0], // part of the pizza, not its border
  ['Com gelo', 0, 'Com gelo', 0], // isn't "Sem gelo"
  ['Bebida coca lata', 0, 'Bebida coca lata', 7], // the ticket keeps the group's name
  ['Adicionais: milho', 0, 'Adicionais: milho', 2], // the AI model's menu lists extras without a group so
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
  ['nothing is chosen', {}, ['Tamanho', 'Borda']], // the AI model asks for the flavour, which is free
  ['only the size is chosen', { 'Grande (8 fatias)': 50 }, []], // the border isn't marked as required
  ['both are chosen', { 'Grande (8 fatias)': 50, Calabresa: 0 }, []],
  ['the flavour is called otherwise', { 'Grande (8 fatias)': 50, '1/2 Calabresa e 1/2 Atum': 0 }, []],
  ['the flavour is in the notes', { 'Grande (8 fatias)': 50 }, [], 'de calabresa'],
  ['an unknown size costs nothing', { Gigante: 0 }, ['Tamanho', 'Borda']],
  ['an unknown size has a price', { Gigante: 60, Calabresa: 0 }, []],
  ['an unknown extra costs less than any size', { Bacon: 5 }, ['Tamanho']],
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

type Limits = { required?: boolean; minSelections?: number; maxSelections?: number };
const choice = (name: string, prices: Record<string, number>, limits: Limits = {}) => ({
  name,
  required: true,
  items: priced(prices),
  ...limits,
});
const FLAVOURS = choice('Sabores', { Calabresa: 45, 'Frango com catupiry': 48, 'Atum com cebola': 52 });
const SIZES = choice('Tamanho', { 'Média (6)': 40, 'Grande (8)': 50, 'Grande família': 70 }, { required: false });
const CRUST = choice('Borda', { 'Sem borda': 0, 'Borda de catupiry': 8 });
const BREAD = choice('Pão', { Brioche: 0, 'Pão sem glúten': 5 });
const KETCHUP = choice('Deseja ketchup?', { Sim: 0, Não: 0 });
const HALVES = ['1º sabor', '2º sabor'].map((name) =>
  choice(name, { Calabresa: 22.5, Atum: 26 }, { required: false, minSelections: 1 }),
);
const TWO_OF_ONE = [{ ...HALVES[0]!, minSelections: 2, maxSelections: 2 }];
const COMBO = [
  choice('1º lanche', { Tudo: 9, Ovo: 9 }),
  choice('2º lanche', { Ovo: 9 }),
  choice('Mais', { Tudo: 9 }, { required: false }),
];
const EXTRAS = choice('Mais recheio', { Tudo: 9, Calabresa: 6 }, { required: false });

type Extras = Record<string, number>;
test.each<[string, ReturnType<typeof choice>[], Extras, Extras, string[], number?]>([
  ['what is added to a flavour', [FLAVOURS], { Catupiry: 0, Calabresa: 45 }, { Catupiry: 0, Calabresa: 45 }, []],
  ['a short name for a missing size', [SIZES], { Grande: 0 }, { 'Grande (8)': 50 }, []],
  ['a short name for a missing crust', [CRUST], { catupiry: 0 }, { 'Borda de catupiry': 8 }, []],
  ['a short name with its price', [FLAVOURS], { Frango: 48 }, { 'Frango com catupiry': 48 }, []],
  ['the name after its group', [FLAVOURS], { 'Sabores: Calabresa': 0 }, { 'Sabores: Calabresa': 45 }, []],
  ['an answer after its question', [KETCHUP], { 'Deseja ketchup?: Não': 0 }, { 'Deseja ketchup?: Não': 0 }, []],
  ['without something', [BREAD], { 'Sem pão': 0 }, { 'Sem pão': 0 }, []],
  ['no size, as staff haven’t marked it as required', [KETCHUP, SIZES], { Não: 0 }, { Não: 0 }, ['1 Tamanho']],
  ['one half of two', TWO_OF_ONE, { Calabresa: 0 }, { Calabresa: 22.5 }, ['1 1º sabor']],
  ['one half, and each has its own group', HALVES, { Calabresa: 0 }, { Calabresa: 22.5 }, ['1 2º sabor']],
  ['two equal halves', HALVES, { Calabresa: 0 }, { Calabresa: 22.5 }, [], 2],
  ['one option for either group, one for the first', COMBO, { Ovo: 9, Tudo: 9 }, { Ovo: 9, Tudo: 9 }, []],
  ['the required one of two prices', [FLAVOURS, EXTRAS], { Calabresa: 0 }, { Calabresa: 45 }, []],
  ['two halves in other words', HALVES, { 'Meia a meia': 48.5 }, { 'Meia a meia': 48.5 }, []],
])('a pizza’s extras are looked up together: %s', async (_case, extraGroups, said, expected, asked, quantity = 1) => {
  const { addProduct } = await openForSales();
  const pizza = addProduct({ price: 0 });
  menuService.updateProduct({ id: pizza.id, extraGroups });
  const extrasOf = (extras: Extras) => priced(extras).map((extra) => ({ ...extra, quantity }));
  const ordered = asOnTheMenu({ ...line(pizza), extras: extrasOf(said) })!;
  expect(ordered.extras).toEqual(extrasOf(expected));
  expect(missingChoices(ordered).map(({ count, group }) => `${count} ${group}`)).toEqual(asked);
});

test.each([
  ['the paid portion stays paid', [0, 3], 3],
  ['the first paid portion isn’t free, although a free one was ordered', [0], 3],
  ['the paid portion keeps the price at which it was ordered', [0, 2], 2],
])('if powdered milk is free in one group and costs R$ 3 in another, %s', async (_case, orderedAt, price) => {
  const { addProduct } = await openForSales();
  const acai = addProduct();
  const groups = [3, 0].map((cost) => choice(`Por R$ ${cost}`, { 'Leite em pó': cost }, { required: false }));
  menuService.updateProduct({ id: acai.id, extraGroups: groups });
  const withMilk = (cost: number) => ({ ...line(acai), extras: [{ name: 'Leite em pó', price: cost, quantity: 1 }] });
  expect(asOnTheMenu(withMilk(price), orderedAt.map(withMilk))).toEqual(withMilk(price));
});
