/*
 * Checks how extras written by the AI model are matched with a dish's menu, and which choices are
 * then reported as missing. The first three tables create a dish, give it groups and extras
 * through `updateProduct`, and pass an order line to `asOnTheMenu`, `missingChoices` or, in the
 * third table, to one after the other. The last table goes through `readReply` and `understand`
 * instead, because its results depend on what the customer has ordered before. The dish must get
 * its groups before the line is looked up, since names and prices come from the menu at that
 * moment.
 */
import { line, openForSales } from '@tests/support/selling';
import { expect, test } from 'vitest';

import { menuService } from '../menu.service';
import { asOnTheMenu, missingChoices } from './menu-lines';
import { readReply, understand } from './reply';

/**
 * Neither size is free, so a line without a size is reported by `missingChoices`. The text in
 * brackets lets a case write just "Pequena" and still mean one option.
 */
const SIZE = {
  name: 'Tamanho',
  required: true,
  items: [
    { name: 'Pequena (4 fatias)', price: 30 },
    { name: 'Grande (8 fatias)', price: 50 },
  ],
};

/**
 * Turns `{ Milho: 2 }` into `[{ name: 'Milho', price: 2 }]`. A name can occur once per call, so
 * the same option in two groups takes two calls.
 */
const priced = (names: Record<string, number>) => Object.entries(names).map(([name, price]) => ({ name, price }));

// The columns are the written name and price, then the expected name and price. An extra that
// matches nothing comes out as it went in: "Bacon extra" stays at 4, although the menu has no such
// extra.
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
    // The word "grande" occurs both in a size at 50 and in a drink at 14, and "Milho" both alone
    // and in "Milho verde". These overlaps are what the rows above rely on. The entries in
    // `extras` belong to no group.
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
    // Without a second argument there is no earlier order, so the result shows the menu's names
    // and prices alone.
    const ordered = asOnTheMenu({ ...line(pizza), extras: [{ name: said, price, quantity: 1 }] });
    expect(ordered?.extras).toEqual([{ name, price: menuPrice, quantity: 1 }]);
  },
);

// The columns are the title, the chosen extras with their prices, the groups expected to be
// missing, and optional notes. "Borda" is expected just in the two rows whose extras cost nothing
// in total. With 5 for "Bacon", "Tamanho" alone remains.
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
  // The dish itself costs nothing, so its price has to come from the choices.
  const pizza = addProduct({ price: 0 });
  // "Sabor" and "Azeitona" have free options, so `missingOf` leaves them out, even when nothing is
  // chosen. "Molho" is required but has no options, and isn't expected in any row either.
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
  // The comparison depends on the order: the groups are expected as the menu lists them, "Tamanho"
  // before "Borda".
  expect(missingChoices({ ...line(pizza), extras, notes }).map(({ group }) => group)).toEqual(expected);
});

interface Group {
  name: string;
  items: { name: string; price: number; available?: boolean }[];
  required?: boolean;
  /**
   * Asks for several choices from one group, such as two halves of a pizza from the same list of
   * flavours.
   */
  minSelections?: number;
  maxSelections?: number;
}
const required = (name: string, prices: Record<string, number>): Group => ({
  name,
  required: true,
  items: priced(prices),
});
/**
 * Leaves `required` undefined. Such a group can still be reported as missing: `SIZES` is, when a
 * dish at price 0 has no size.
 */
const optional = (name: string, prices: Record<string, number>): Group => ({ name, items: priced(prices) });

/**
 * "Frango" begins exactly one of these names, but "Catupiry" begins none, so a lone "Catupiry"
 * must not become the flavour at 48.
 */
const FLAVOURS = required('Sabores', { Calabresa: 45, 'Frango com catupiry': 48, 'Atum com cebola': 52 });
/**
 * Two names begin with "Grande". Without its brackets, "Grande (8)" is equal to "Grande", while
 * "Grande família" has a word left over. The first test in `findByShortName` therefore decides for
 * the size at 50.
 */
const SIZES = optional('Tamanho', { 'Média (6)': 40, 'Grande (8)': 50, 'Grande família': 70 });
/**
 * Both groups offer the same flavours, so one written "Calabresa" fits either of them but may fill
 * just one. Both halves together cost 22.5 + 26 = 48.5.
 */
const HALVES = [1, 2].map((half) => required(`${half}º sabor`, { Calabresa: 22.5, Atum: 26 }));
const KETCHUP = required('Deseja ketchup?', { Sim: 0, Não: 0 });

interface Case {
  groups: Group[];
  /** The names and prices of the extras that the AI model writes. */
  written: Record<string, number>;
  /** The extras in the order, if they differ from the written ones. */
  ordered?: Record<string, number>;
  /**
   * Applies to all extras of the case, and is 1 by default. With 2, a single written extra counts
   * as two choices.
   */
  quantity?: number;
  /** The groups from which a choice is missing, and how many choices. */
  missing?: string[];
}

// A row without `ordered` expects the extras to come out as written, and a row without `missing`
// expects a complete dish. An entry in `missing` is the count followed by the group's name: "1 2º
// sabor" means one choice from the group "2º sabor".
test.each<[string, Case]>([
  ['"Catupiry" beside a flavour is a wish', { groups: [FLAVOURS], written: { Catupiry: 0, Calabresa: 45 } }],
  [
    '"Sem pão" isn’t "Pão sem glúten"',
    { groups: [required('Pão', { Brioche: 0, 'Pão sem glúten': 5 })], written: { 'Sem pão': 0 } },
  ],
  [
    '"Grande" is the missing size "Grande (8)", not "Grande família"',
    { groups: [SIZES], written: { Grande: 0 }, ordered: { 'Grande (8)': 50 } },
  ],
  [
    '"catupiry" is the missing "Borda de catupiry"',
    {
      groups: [required('Borda', { 'Sem borda': 0, 'Borda de catupiry': 8 })],
      written: { catupiry: 0 },
      ordered: { 'Borda de catupiry': 8 },
    },
  ],
  [
    '"Frango" at the price of "Frango com catupiry" is this flavour',
    { groups: [FLAVOURS], written: { Frango: 48 }, ordered: { 'Frango com catupiry': 48 } },
  ],
  [
    'a flavour keeps its group’s name, but gets the menu’s price',
    { groups: [FLAVOURS], written: { 'Sabores: Calabresa': 0 }, ordered: { 'Sabores: Calabresa': 45 } },
  ],
  ['the answer to a question keeps the question', { groups: [KETCHUP], written: { 'Deseja ketchup?: Não': 0 } }],
  [
    'an option without a price belongs to the group that lacks a choice',
    { groups: [FLAVOURS, optional('Mais', { Calabresa: 6 })], written: { Calabresa: 0 }, ordered: { Calabresa: 45 } },
  ],
  [
    'a pizza without a price needs a size, even if staff haven’t marked the sizes as required',
    { groups: [KETCHUP, SIZES], written: { Não: 0 }, missing: ['1 Tamanho'] },
  ],
  [
    'such a pizza with only a crust costs what the crust costs',
    { groups: [SIZES, optional('Borda', { Cheddar: 8 })], written: { Cheddar: 8 } },
  ],
  [
    '"Grande" beside a crust is the size of such a pizza',
    {
      groups: [SIZES, optional('Borda', { Cheddar: 8 })],
      written: { Cheddar: 8, Grande: 0 },
      ordered: { Cheddar: 8, 'Grande (8)': 50 },
    },
  ],
  [
    '"Batata" beside a burger with a price is only a wish, and no combo',
    {
      groups: [optional('Combos', { 'Batata e refri': 26 }), required('Lanche', { 'X-Burger': 19 })],
      written: { 'X-Burger': 19, Batata: 0 },
      ordered: { 'X-Burger': 19, Batata: 0 },
    },
  ],
  [
    'a drink can be chosen from the second of two groups, although the first group’s drinks cost more',
    {
      groups: [optional('Refrigerantes', { Coca: 6.5 }), optional('Águas', { 'Com gás': 3.5 })],
      written: { 'Com gás': 0 },
      ordered: { 'Com gás': 3.5 },
    },
  ],
  [
    'a coffee without a price can be ordered if its only extra has sold out',
    { groups: [{ name: 'Mais', items: [{ name: 'Chantilly', price: 3, available: false }] }], written: {} },
  ],
  [
    'a juice can’t be ordered if all of its free flavours have sold out',
    {
      groups: [{ name: 'Sabor', required: true, items: [{ name: 'Uva', price: 0, available: false }] }],
      written: {},
      missing: ['1 Sabor'],
    },
  ],
  [
    'one of two halves in the same group isn’t enough',
    {
      groups: [{ ...HALVES[0]!, required: false, minSelections: 2 }],
      written: { Calabresa: 22.5 },
      missing: ['1 1º sabor'],
    },
  ],
  [
    'one half isn’t enough if each half has its own group',
    { groups: HALVES, written: { Calabresa: 22.5 }, missing: ['1 2º sabor'] },
  ],
  ['the same half twice is a whole pizza', { groups: HALVES, written: { Calabresa: 22.5 }, quantity: 2 }],
  ['the price of both halves pays for both', { groups: HALVES, written: { 'Meia atum, meia calabresa': 48.5 } }],
  [
    'two options fill two groups, although the first option fits both',
    { groups: [required('1º', { Ovo: 9, Tudo: 9 }), required('2º', { Ovo: 9 })], written: { Ovo: 9, Tudo: 9 } },
  ],
])('in an order by chat, %s', async (_title, { groups, written, ordered = written, quantity = 1, missing = [] }) => {
  const { addProduct } = await openForSales();
  const dish = addProduct({ price: 0 });
  menuService.updateProduct({ id: dish.id, extraGroups: groups });
  const extrasOf = (prices: Record<string, number>) => priced(prices).map((extra) => ({ ...extra, quantity }));
  const orderLine = asOnTheMenu({ ...line(dish), extras: extrasOf(written) })!;
  expect(orderLine.extras).toEqual(extrasOf(ordered));
  // This line already has the names that `asOnTheMenu` returned, so they are looked up a second
  // time. A name such as "Sabores: Calabresa" must still be found then, or the flavour would be
  // reported as missing.
  expect(missingChoices(orderLine).map(({ count, group }) => `${count} ${group}`)).toEqual(missing);
});

// `orderedAt` lists the prices of the portions in the current order. In the second row the ordered
// 0 is still a price on the menu, so it is taken for the free portion and the new one costs 3. In
// the last row the menu no longer has the ordered 2, so this must be the same portion at its old
// price, and it stays at 2.
test.each([
  ['the paid portion in the second açaí stays paid', [0, 3], 'Leite em pó', 3, 3],
  ['a paid portion costs its price, although a free one was ordered before', [0], 'Leite em pó', 3, 3],
  ['a portion keeps the price at which it was ordered', [0, 2], 'Leite em pó', 2, 2],
  ['a portion keeps its price and its name if the AI model adds the group’s name', [2], 'Pagos: Leite em pó', 3, 2],
])('when a customer changes an order by chat, %s', async (_case, orderedAt, name, price, expected) => {
  const { addProduct } = await openForSales();
  const acai = addProduct();
  // The same name stands in two groups at 3 and 0, so the name alone can't tell which portion is
  // meant.
  const extraGroups = [optional('Pagos', { 'Leite em pó': 3 }), optional('Grátis', { 'Leite em pó': 0 })];
  menuService.updateProduct({ id: acai.id, extraGroups });
  const items = orderedAt.map((cost) => ({
    ...line(acai),
    extras: [{ name: 'Leite em pó', price: cost, quantity: 1 }],
  }));
  const reply = readReply(
    JSON.stringify({ message: 'Ok', orderData: { items: [{ productId: acai.id, extras: [{ name, price }] }] } }),
  );
  const draft = understand(reply, { orderId: 1, items }, undefined);
  // The name is expected without "Pagos:", because an extra that is already in the order keeps the
  // order's name.
  expect(draft.items).toMatchObject([{ extras: [{ name: 'Leite em pó', price: expected }] }]);
});
