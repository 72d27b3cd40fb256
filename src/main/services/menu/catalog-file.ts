import { db, transaction } from '@main/db';
import { Refusal } from '@main/utils/errors';
import {
  categories,
  extraGroupItems,
  productExtraGroups,
  productExtras,
  productRecipes,
  products,
} from '@shared/db/schema';
import {
  categoryColumns,
  extraColumns,
  extraGroupColumns,
  extraGroupItemColumns,
  productColumns,
} from '@shared/schemas/menu';
import { z } from 'zod';

import { enqueueImported } from '../sync/sync-queue';
import { settleCodes } from './codes';

const INVALID = 'Falha na importação: formato inválido';

const id = z.int();
const amount = z.number().min(0);

/** Rows refer to each other by the numbers that they had where the file was written. */
const catalog = z.object({
  categories: z.array(categoryColumns.extend({ id: id.nullish() })),
  products: z.array(
    productColumns.extend({ id: id.nullish(), createdAt: z.string().optional(), updatedAt: z.string().optional() }),
  ),
  // Files of earlier versions end here.
  extraGroups: z.array(extraGroupColumns.extend({ id, productId: id })).default([]),
  extraGroupItems: z.array(extraGroupItemColumns.extend({ groupId: id })).default([]),
  extras: z.array(extraColumns.extend({ productId: id })).default([]),
  recipes: z
    .array(
      z.object({
        productId: id,
        ingredientId: id,
        quantity: amount,
        unit: z.string(),
        unitCost: amount,
        totalCost: amount,
        notes: z.string().nullable(),
        sortOrder: z.int(),
      }),
    )
    .default([]),
});

/** The whole menu as one text: categories and products with their options, extras and recipes. */
export function exportCatalog(): string {
  return JSON.stringify({
    categories: db.select().from(categories).all(),
    products: db.select().from(products).all(),
    extraGroups: db.select().from(productExtraGroups).all(),
    extraGroupItems: db.select().from(extraGroupItems).all(),
    extras: db.select().from(productExtras).all(),
    recipes: db.select().from(productRecipes).all(),
  });
}

/** Adds what the text holds to the menu, or nothing at all. */
export function importCatalog(json: string): void {
  try {
    const file = catalog.parse(JSON.parse(json));
    transaction(() => {
      addToMenu(file);
      settleCodes();
      enqueueImported();
    });
  } catch (error) {
    throw new Refusal(INVALID, { cause: error });
  }
}

function addToMenu(file: z.output<typeof catalog>): void {
  const categoryIds = new NewIds('categoria');
  for (const { id: oldId, ...columns } of file.categories) {
    categoryIds.add(oldId, db.insert(categories).values(columns).returning({ id: categories.id }).get());
  }
  const productIds = new NewIds('produto');
  for (const { id: oldId, ...columns } of file.products) {
    const product = { ...columns, categoryId: categoryIds.of(columns.categoryId) };
    productIds.add(oldId, db.insert(products).values(product).returning({ id: products.id }).get());
  }
  const groupIds = new NewIds('grupo de opcionais');
  for (const { id: oldId, ...columns } of file.extraGroups) {
    const group = { ...columns, productId: productIds.of(columns.productId) };
    groupIds.add(oldId, db.insert(productExtraGroups).values(group).returning({ id: productExtraGroups.id }).get());
  }
  for (const item of file.extraGroupItems) {
    db.insert(extraGroupItems)
      .values({ ...item, groupId: groupIds.of(item.groupId) })
      .run();
  }
  for (const extra of file.extras) {
    db.insert(productExtras)
      .values({ ...extra, productId: productIds.of(extra.productId) })
      .run();
  }
  for (const line of file.recipes) {
    const [productId, ingredientId] = [productIds.of(line.productId), productIds.of(line.ingredientId)];
    db.insert(productRecipes)
      .values({ ...line, productId, ingredientId })
      .run();
  }
}

/** The number that a row had elsewhere means another row here. */
class NewIds {
  private readonly ids = new Map<number, number>();
  private readonly what: string;

  constructor(what: string) {
    this.what = what;
  }

  add(oldId: number | null | undefined, row: { id: number }): void {
    if (oldId) this.ids.set(oldId, row.id);
  }

  of(oldId: number): number {
    const newId = this.ids.get(oldId);
    if (!newId) throw new Refusal(`O arquivo não contém ${this.what} ${oldId}, a que outra linha se refere`);
    return newId;
  }
}
