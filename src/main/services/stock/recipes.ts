import { db, transaction } from '@main/db';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { RecipeLine } from '@shared/channels/stock';
import { productRecipes, products } from '@shared/db/schema';
import { type RecipeItem, recipeItem } from '@shared/schemas/stock';
import { type EntryChange, withEntries } from '@shared/utils/changes';
import { asc, eq, getTableColumns } from 'drizzle-orm';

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

/** `items` is the whole recipe or, with 'changes', only the lines that changed. */
export function saveProductRecipe(productId: number, items: EntryChange<RecipeItem>[], only?: 'changes'): void {
  transaction(() => {
    const stored = getProductRecipe(productId);
    const lines = readInput(recipeItem.array(), only ? withChangedLines(stored, items) : items);
    assertProduct(productId, 'Produto');
    const known = new Set(stored.map(({ id }) => id));
    db.delete(productRecipes).where(eq(productRecipes.productId, productId)).run();
    lines.forEach((line, sortOrder) => {
      assertProduct(line.ingredientId, 'Ingrediente');
      // If a product were its own ingredient, its cost would include itself, and grow each time it is calculated.
      if (line.ingredientId === productId) throw new Refusal('Um produto não pode ser ingrediente dele mesmo');
      const id = known.delete(line.id!) ? line.id : undefined;
      db.insert(productRecipes)
        .values({ ...line, id, productId, sortOrder })
        .run();
    });
    recalcRecipeCost(productId);
    emitStockUpdated(productId);
  });
}

function withChangedLines(stored: RecipeLine[], changes: EntryChange<RecipeItem>[]): RecipeItem[] {
  const others = stored.filter(({ id }) => changes.every((change) => change.id !== id));
  const idOf = (ingredientId?: number) => others.find((line) => line.ingredientId === ingredientId)?.id;
  // If an added ingredient already has a line, change that line instead. Staff may have just added it on another
  // screen.
  const named = changes.map((change) => ({ ...change, id: change.id ?? idOf(change.ingredientId) }));
  return withEntries<RecipeItem>(stored, named).filter(({ ingredientId }) => ingredientId !== undefined);
}

function assertProduct(id: number, role: string): void {
  if (!db.select({ id: products.id }).from(products).where(eq(products.id, id)).get()) {
    throw new Refusal(`${role} ${id} não encontrado`);
  }
}
