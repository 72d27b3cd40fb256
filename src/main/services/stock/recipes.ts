import { db, transaction } from '@main/db';
import { Refusal } from '@main/utils/errors';
import type { RecipeItem, RecipeLine } from '@shared/channels/stock';
import { productRecipes, products } from '@shared/db/schema';
import { asc, eq, getTableColumns } from 'drizzle-orm';

import { recalcRecipeCost } from './costs';
import { emitStockUpdated } from './notices';
import { assertAmount } from './quantities';

export function getProductRecipe(productId: number): RecipeLine[] {
  return db
    .select({ ...getTableColumns(productRecipes), ingredient: products })
    .from(productRecipes)
    .innerJoin(products, eq(products.id, productRecipes.ingredientId))
    .where(eq(productRecipes.productId, productId))
    .orderBy(asc(productRecipes.sortOrder), asc(productRecipes.id))
    .all();
}

/** Replaces the recipe; the product's cost price becomes what its ingredients cost. */
export function saveProductRecipe(productId: number, items: RecipeItem[]): void {
  transaction(() => {
    assertProduct(productId, 'Produto');
    db.delete(productRecipes).where(eq(productRecipes.productId, productId)).run();
    items.forEach(({ ingredientId, quantity, unit, notes }, sortOrder) => {
      assertProduct(ingredientId, 'Ingrediente');
      // Its cost would contain itself and grow with every sale.
      if (ingredientId === productId) throw new Refusal('Um produto não pode ser ingrediente dele mesmo');
      assertAmount(quantity, 'Quantidade do ingrediente', 0);
      db.insert(productRecipes).values({ productId, ingredientId, quantity, unit, notes, sortOrder }).run();
    });
    recalcRecipeCost(productId);
    emitStockUpdated(productId);
  });
}

function assertProduct(id: number, role: string): void {
  if (!db.select({ id: products.id }).from(products).where(eq(products.id, id)).get()) {
    throw new Refusal(`${role} ${id} não encontrado`);
  }
}
