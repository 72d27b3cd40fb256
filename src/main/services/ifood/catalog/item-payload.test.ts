import { db } from '@main/db';
import { products } from '@shared/db/schema';
import { freshDatabase } from '@tests/support/database';
import { eq } from 'drizzle-orm';
import { beforeEach, expect, test } from 'vitest';

import { readOffer } from '../../marketplaces/catalogue/offer';
import { menuService } from '../../menu.service';
import { buildIfoodPayload, validateProductForIfood } from './item-payload';
import { getDeterministicUUID } from './stable-id';

beforeEach(async () => {
  await freshDatabase();
  menuService.createCategory({ name: 'Pizzas' });
});

const add = (extras: { name: string; maxQuantity?: number }[] = []) =>
  menuService.createProduct({ categoryId: 1, name: 'Margherita', price: 10, extras });
const payloadOf = (id: number) => buildIfoodPayload(readOffer(id)!, 'categoria', new Map());

test.each([[{}], [{ name: 'a'.repeat(100) }], [{ price: 0, ifoodPrice: 12.5 }]])(
  'a dish with %j can be sent to iFood',
  (fields) => {
    expect(validateProductForIfood({ ...add(), ...fields })).toEqual({ valid: true, errors: [] });
  },
);

test.each([
  [{ name: ' ' }, 'Nome do produto é obrigatório.'],
  [{ name: 'a'.repeat(101) }, 'Nome do produto excedeu 100 caracteres (101).'],
  [{ description: 'a'.repeat(501) }, 'Descrição do produto excedeu 500 caracteres (501).'],
  [{ price: 0 }, 'Preço inválido (0). Deve ser maior que 0.'],
  [{ ifoodPrice: 0 }, 'Preço inválido (0). Deve ser maior que 0.'], // iFood's own price counts, even if it is 0
])('a dish with %j can’t be sent to iFood: %s', (fields, error) => {
  expect(validateProductForIfood({ ...add(), ...fields })).toEqual({ valid: false, errors: [error] });
});

test('an option that staff delete and add again with the same name keeps its id at iFood', () => {
  const [before, after] = [add([{ name: 'Açaí' }, { name: 'Mel', maxQuantity: 2 }]), add([{ name: 'Mel' }])];
  const options = payloadOf(before.id).options;
  expect(payloadOf(before.id).products[0]).toMatchObject({ optionGroups: [{ min: 0, max: 3 }] });

  const former = menuService.getProduct(before.id)!.extras.map(({ id }) => ({ id, removed: true as const }));
  menuService.updateProduct({ id: before.id, extras: [...former, { name: ' MEL' }, { name: 'AÇAÍ ' }] });
  expect(payloadOf(before.id).options.map(({ id }) => id)).toEqual(options.map(({ id }) => id).toReversed());
  expect(payloadOf(after.id).options[0]!.id).not.toBe(options[1]!.id);
  // iFood has stored these ids, so the way in which they are computed must never change.
  expect(getDeterministicUUID('abc')).toBe('a9993e36-4706-416a-ba3e-25717850c26c');
  expect(options[1]!.id).toBe(getDeterministicUUID(`ifood-extra-${before.id}-mel`));
});

test('the data sent to iFood names the photo of each dish and option in both `image` and `imagePath`', () => {
  const extras = [{ name: 'Mel', imagePath: 'mel.png' }];
  const { id } = menuService.createProduct({ categoryId: 1, name: 'Açaí', price: 10, imagePath: 'açaí.png', extras });
  const images = new Map(['açaí.png', 'mel.png'].map((picture) => [picture, `loja/${picture}`]));
  expect(buildIfoodPayload(readOffer(id)!, 'categoria', images).products).toMatchObject(
    ['loja/açaí.png', 'loja/mel.png'].map((photo) => ({ image: photo, imagePath: photo })),
  );
});

test('if a dish and one of its options have the same id at iFood, the dish gets a new id', () => {
  const { id } = add([{ name: 'Mel' }]);
  const [option] = payloadOf(id).options;
  db.update(products)
    .set({ externalCode: `${option!.id}:${id}:` })
    .where(eq(products.id, id))
    .run();
  expect(payloadOf(id).item.id).not.toBe(option!.id);
});
