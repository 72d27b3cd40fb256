import { db, transaction } from '@main/db';
import { Refusal } from '@main/utils/errors';
import { categories, products } from '@shared/db/schema';
import { categoryColumns, productColumns } from '@shared/schemas/menu';
import { getTableColumns } from 'drizzle-orm';
import { z } from 'zod';

import { enqueueImported } from '../sync/sync-queue';
import { makeCodesUnique } from './codes';

const INVALID = 'Falha na importação: formato inválido';

/**
 * The format of an exported menu file. Its category ids come from the exporting computer, and only link the file's
 * products to their categories.
 */
const catalog = z.object({
  categories: z.array(categoryColumns.extend({ id: z.int().nullish() })),
  products: z.array(
    productColumns.extend({
      avgCostPrice: z.number().min(0).optional(),
      lastStockUpdate: z.string().nullish(),
      createdAt: z.string().optional(),
      updatedAt: z.string().optional(),
    }),
  ),
});

/** Returns all categories and products as JSON text, without options and recipes. */
export function exportCatalog(): string {
  const { soldOut: _soldOut, ...columns } = getTableColumns(products);
  return JSON.stringify({
    categories: db.select().from(categories).all(),
    products: db.select(columns).from(products).all(),
  });
}

/** Adds the categories and products of an exported file to the menu. If one of them is invalid, nothing is added. */
export function importCatalog(json: string): void {
  try {
    const file = catalog.parse(JSON.parse(json));
    transaction(() => {
      addToMenu(file);
      makeCodesUnique();
      enqueueImported();
    });
  } catch (error) {
    throw new Refusal(INVALID, { cause: error });
  }
}

function addToMenu(file: z.output<typeof catalog>): void {
  const categoryIds = new Map<number | null | undefined, number>();
  for (const { id, ...columns } of file.categories) {
    categoryIds.set(id, db.insert(categories).values(columns).returning({ id: categories.id }).get().id);
  }
  for (const product of file.products) {
    const categoryId = categoryIds.get(product.categoryId);
    if (!categoryId) throw new Refusal(`O arquivo não contém a categoria ${product.categoryId}, de ${product.name}`);
    db.insert(products)
      .values({ ...product, categoryId })
      .run();
  }
}
