import type { ProductDetails } from '@shared/channels/menu';
import { expect, test } from 'vitest';

import { type Choices, chosenExtras, enoughChoices, missingChoices, type OptionGroup, toggleOption } from './options';

const group = (id: number, name: string, limits: Partial<OptionGroup>): OptionGroup =>
  ({ id, name, required: false, minSelections: 0, maxSelections: 1, ...limits }) as OptionGroup;
const item = (id: number, name: string, price = 0) => ({ id, name, price, available: true });

const doneness = {
  ...group(1, 'Ponto', { required: true, minSelections: 1 }),
  items: [item(11, 'Mal'), item(12, 'Bem')],
};
const sauces = {
  ...group(2, 'Molhos', { maxSelections: 2 }),
  items: [item(21, 'Alho'), item(22, 'Mel', 2), item(23, 'Bem')],
};
const wrap = { ...group(3, 'Embalagem', { required: true }), items: [] };
const burger = {
  extraGroups: [doneness, sauces, wrap],
  extras: [item(31, 'Bacon', 5), item(32, 'Ovo', 3)],
} as unknown as ProductDetails;

test.each([
  ['if one option is allowed, another one replaces it', doneness, [11], 12, [12]],
  ['a single chosen option can be deselected', doneness, [11], 11, []],
  ['if two options are allowed, a second one is added', sauces, [22], 21, [22, 21]],
  ['a third one is ignored if two are allowed', sauces, [22, 21], 23, [22, 21]],
  ['an option can be deselected if the maximum is reached', sauces, [22, 21], 22, [21]],
])(
  'pressing an option selects or deselects it, but never selects more options than its group allows: %s',
  (_what, from, chosen, pressed, expected) => {
    expect(toggleOption(from as OptionGroup, chosen, pressed)).toEqual(expected);
  },
);

const CHOICES: Choices = { options: { 2: [23, 22], 1: [12] }, extras: { 32: 2, 31: 0 } };

test('a message names each option group in which too few options are chosen', () => {
  const none: Choices = { options: {}, extras: {} };
  expect(missingChoices(burger, none)).toEqual(['Selecione pelo menos 1 opção(ões) de "Ponto"']);
  expect(missingChoices(burger, CHOICES)).toEqual([]);
});

test.each([
  ['of a combo with a fixed price, all kinds that are on sale are enough', 60, 0, [true, true, false], 2],
  ['if all kinds have sold out, they still count', 60, 0, [false, false, false], 3],
  ['if the pieces make up the price, none may be missing', 0, 5, [true, true, false], 12],
])('if 12 pieces must be chosen from three kinds: %s', (_case, price, piecePrice, onSale, least) => {
  const items = onSale.map((available, id) => ({ ...item(id, 'Hot roll', piecePrice), available }));
  const pieces = { ...group(4, 'Peças', { minSelections: 12, maxSelections: 12 }), items } as OptionGroup;
  expect(enoughChoices({ price }, pieces)).toBe(least);
});

test('the chosen options are listed in the order of their groups, followed by the extras, which belong to no group', () => {
  expect(chosenExtras(burger, CHOICES)).toEqual([
    { name: 'Bem', price: 0, quantity: 1 },
    { name: 'Bem', price: 0, quantity: 1 },
    { name: 'Mel', price: 2, quantity: 1 },
    { name: 'Ovo', price: 3, quantity: 2 },
  ]);
});
