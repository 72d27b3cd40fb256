import { db, transaction } from '@main/db';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { RecipeLine } from '@shared/channels/stock';
import { productRecipes, products } from '@shared/db/schema';
import { type RecipeItem, recipeItem } from '@shared/schemas/stock';
import { type EntryChange, withEntries } from '@shared/utils/changes';
import { asc, eq, getTableColumns } from 'drizzle-orm';
import type { z } from 'zod';

import { recalcRecipeCost } from './costs';
import { emitStockUpdated } from './notices';

export function getProductRecipe(productId: number): RecipeLine[] {
  return db
    .select({ ...getTableColumns(productRecipes), ingredient: products })
    .from(productRecipes)
    .innerJoin(products, eq(products.id, productRecipes.ingredientId))
    .where(eq(productRecipes.productId, productId))
    .orderBy(asc(productRecipes.sortOrder), asc(productRecipes.id))
    .all();
}

/** What is given is the whole recipe. It may have been read from another product, whose lines stay that one's. */
export function saveProductRecipe(productId: number, items: EntryChange<RecipeItem>[]): void {
  const lines = readInput(recipeItem.array(), items);
  const known = new Set(getProductRecipe(productId).map(({ id }) => id));
  storeRecipe(
    productId,
    lines.map((line) => ({ ...line, id: known.delete(line.id!) ? line.id : undefined })),
  );
}

/** The product's cost price becomes what its ingredients cost. */
function storeRecipe(productId: number, lines: z.output<typeof recipeItem>[]): void {
  transaction(() => {
    assertProduct(productId, 'Produto');
    db.delete(productRecipes).where(eq(productRecipes.productId, productId)).run();
    lines.forEach((line, sortOrder) => {
      assertProduct(line.ingredientId, 'Ingrediente');
      // Its cost would contain itself and grow with every sale.
      if (line.ingredientId === productId) throw new Refusal('Um produto não pode ser ingrediente dele mesmo');
      db.insert(productRecipes)
        .values({ ...line, productId, sortOrder })
        .run();
    });
    recalcRecipeCost(productId);
    emitStockUpdated(productId);
  });
}

/** Lines that nobody named stay, also those that somebody else has just added. */
export function changeProductRecipe(productId: number, changes: EntryChange<RecipeItem>[]): void {
  transaction(() => {
    const stored = getProductRecipe(productId);
    const others = stored.filter(({ id }) => changes.every((change) => change.id !== id));
    const idOf = (ingredientId?: number) => others.find((line) => line.ingredientId === ingredientId)?.id;
    // Two people may add one ingredient: it is cooked with once.
    const named = changes.map((change) => ({ ...change, id: change.id ?? idOf(change.ingredientId) }));
    const lines = withEntries<RecipeItem>(stored, named);
    // What changed of a line that somebody else took out goes with it.
    const known = lines.filter(({ ingredientId }) => ingredientId !== undefined);
    storeRecipe(productId, readInput(recipeItem.array(), known));
  });
}

function assertProduct(id: number, role: string): void {
  if (!db.select({ id: products.id }).from(products).where(eq(products.id, id)).get()) {
    throw new Refusal(`${role} ${id} não encontrado`);
  }
}
