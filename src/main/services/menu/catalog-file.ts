import { db, transaction } from '@main/db';
import { categories, products } from '@shared/db/schema';
import { categoryColumns, productColumns } from '@shared/schemas/menu';
import { z } from 'zod';

const INVALID = 'Falha na importação: formato inválido';

const catalog = z.object({
  categories: z.array(categoryColumns.extend({ id: z.int().nullish() })),
  products: z.array(productColumns.extend({ createdAt: z.string().optional(), updatedAt: z.string().optional() })),
});

/** Categories and products as one text; options, extras and recipes stay behind. */
export function exportCatalog(): string {
  return JSON.stringify({
    categories: db.select().from(categories).all(),
    products: db.select().from(products).all(),
  });
}

/** Adds what the text holds to the menu, or nothing at all. */
export function importCatalog(json: string): void {
  try {
    const file = catalog.parse(JSON.parse(json));
    transaction(() => {
      const newIds = new Map<number, number>();
      for (const { id, ...columns } of file.categories) {
        const category = db.insert(categories).values(columns).returning({ id: categories.id }).get();
        if (id) newIds.set(id, category.id);
      }
      for (const product of file.products) {
        // The number that a category had elsewhere means another one here.
        const categoryId = newIds.get(product.categoryId);
        if (!categoryId) throw new Error(`A categoria de "${product.name}" não está no arquivo`);
        db.insert(products)
          .values({ ...product, categoryId })
          .run();
      }
    });
  } catch (error) {
    throw new Error(INVALID, { cause: error });
  }
}
