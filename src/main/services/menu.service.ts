import { db, transaction } from '@main/db';
import { readSetting, writeSetting } from '@main/db/settings';
import { refuseBrokenLink, Refusal } from '@main/utils/errors';
import { namesColumns, readInput } from '@main/utils/read-input';
import type { CategorySummary, ProductDetails, ProductSummary } from '@shared/channels/menu';
import { categories, orderItems, productExtraGroups, products } from '@shared/db/schema';
import { recordId } from '@shared/schemas/fields';
import {
  type CategoryChange,
  categoryChange,
  categoryColumns,
  categoryStatus,
  type MenuImportItem,
  menuImportItem,
  type NewCategory,
  type NewProduct,
  newProduct,
  type ProductChange,
  productChange,
  productsStatus,
  type ProductWithOptionsChange,
  productWithOptionsChange,
  type SortOrder,
  sortOrders,
} from '@shared/schemas/menu';
import type { Category, Product } from '@shared/types/records';
import { CHANGED } from '@shared/types/values';
import { and, asc, count, eq, getTableColumns, inArray, ne, type SQL, sql } from 'drizzle-orm';

import { loggerService } from './logger.service';
import type { Marketplace } from './marketplaces/catalogue/listed-menu';
import { IFOOD, NINEFOOD } from './marketplaces/catalogue/marketplaces';
import { isOffered } from './marketplaces/catalogue/offer';
import { exportCatalog, importCatalog } from './menu/catalog-file';
import { claimCode } from './menu/codes';
import { getDisplayExternalCode, withTypedCode } from './menu/external-code';
import { isOnTheMenu } from './menu/on-the-menu';
import { placeIn, placeOfNew } from './menu/places';
import { readExtraGroups, readExtras, saveExtraGroups, saveExtras } from './menu/product-options';
import { recalcAllRecipeCosts } from './stock/costs';
import { applyProductForm } from './stock/ledger';
import { convertUnit } from './stock/units';
import { enqueueChanged, enqueueImported, enqueueMenu, enqueueSwitchedOptions, enqueueSync } from './sync/sync-queue';

const CATEGORY_IS_GONE = 'Esta categoria não existe mais.';

/** Changes the restaurant's menu, and queues the same changes for iFood, 99Food and the web menu. */
export class MenuService {
  getCategories(): CategorySummary[] {
    return db
      .select({
        ...getTableColumns(categories),
        productCount: sql<number>`count(${products.id}) filter (where ${isOnTheMenu})`,
        ingredientCount: sql<number>`count(${products.id}) filter (where not ${isOnTheMenu})`,
      })
      .from(categories)
      .leftJoin(products, eq(products.categoryId, categories.id))
      .groupBy(categories.id)
      .orderBy(asc(categories.sortOrder), asc(categories.id))
      .all();
  }

  createCategory(input: NewCategory): Category {
    const columns = readInput(categoryColumns, input);
    return transaction(() => {
      const sortOrder = columns.sortOrder ?? placeOfNew(categories);
      const category = db
        .insert(categories)
        .values({ ...columns, sortOrder })
        .returning()
        .get();
      if (category.name)
        queue('Erro ao enfileirar sync de nova categoria', () =>
          enqueueSync('category', category.id, 'upsert', 'soon', CHANGED.ifMissing),
        );
      return category;
    });
  }

  updateCategory(input: CategoryChange): Category | null {
    const { id, ...columns } = readInput(categoryChange, input);
    return transaction(() => {
      const readCategory = () => db.select().from(categories).where(eq(categories.id, id)).get();
      const before = readCategory();
      if (namesColumns(columns)) db.update(categories).set(columns).where(eq(categories.id, id)).run();
      const category = readCategory();
      queue('Erro ao enfileirar sync de categoria editada', () => {
        const isSwitched = category?.active !== before?.active;
        const isRenamed = category?.name !== before?.name;
        const changed = (isSwitched ? CHANGED.status : 0) | (isRenamed ? CHANGED.rest : 0);
        enqueueSync('category', id, 'upsert', 'soon', changed);
        if (isSwitched) enqueueMenu(dishesOf(id), CHANGED.ifMissing);
      });
      return category ?? null;
    });
  }

  /** Deletes a category with all its products, including the ingredients that are stored in this category. */
  deleteCategory(categoryId: number): void {
    const id = readInput(recordId, categoryId);
    transaction(() => {
      deleteProducts(eq(products.categoryId, id));
      refuseBrokenLink('Esta categoria está em um balanço de estoque. Desative-a em vez de excluir.', () =>
        db.delete(categories).where(eq(categories.id, id)).run(),
      );
      queue('Erro ao enfileirar sync de exclusão de categoria', () => enqueueSync('category', id, 'delete'));
    });
  }

  reorderCategories(order: SortOrder[]): void {
    transaction(() => {
      if (reorder(categories, order).length === 0) return;
      queue('Erro ao enfileirar sync de reordenacao de categorias', () => enqueueMenu());
    });
  }

  getProducts(categoryId?: number | null): ProductSummary[] {
    return db
      .select({ ...getTableColumns(products), extraGroupCount: count(productExtraGroups.id) })
      .from(products)
      .leftJoin(productExtraGroups, eq(productExtraGroups.productId, products.id))
      .where(and(isOnTheMenu, categoryId ? eq(products.categoryId, categoryId) : undefined))
      .groupBy(products.id)
      .orderBy(asc(products.sortOrder), asc(products.id))
      .all()
      .map(withShownCode);
  }

  getProduct(productId: number): ProductDetails | null {
    const product = readProduct(productId);
    if (!product) return null;
    return { ...withShownCode(product), extraGroups: readExtraGroups(productId), extras: readExtras(productId) };
  }

  createProduct(input: NewProduct): Product {
    const { extraGroups, extras, ...columns } = readInput(newProduct, input);
    return transaction(() => {
      const product = insertProduct(columns);
      saveExtraGroups(product.id, extraGroups ?? []);
      saveExtras(product.id, extras ?? []);
      // A new product that isn't on sale isn't created at iFood. If iFood has an item of this name, it's taken off
      // sale.
      queue('Erro ao enfileirar sync de novo produto', () =>
        enqueueSync('product', product.id, 'upsert', 'soon', isOffered(product) ? CHANGED.ifMissing : CHANGED.status),
      );
      return product;
    });
  }

  updateProduct(input: ProductWithOptionsChange, user?: string, only?: 'changes'): Product | null {
    const { id, extraGroups, extras, ...columns } = readInput(productWithOptionsChange, input);
    return transaction(() => {
      const stored = readProduct(id);
      if (!stored) return null;
      const product = changeProduct(stored, columns, user);
      const groups = extraGroups === undefined ? undefined : saveExtraGroups(id, extraGroups ?? [], only);
      const choices = extras === undefined ? undefined : saveExtras(id, extras ?? [], only);
      const isChanged = groups?.isChanged || choices?.isChanged;
      const isSwitched = groups?.switched.length || choices?.isSwitched;
      const alsoChanged = (isChanged ? CHANGED.options : 0) | (isSwitched ? CHANGED.switched : 0);
      queue('Erro ao enfileirar sync de produto', () => enqueueChanged([stored], { alsoChanged }));
      enqueueSwitchedOptions(groups?.switched ?? [], ['ninefood']);
      // 99Food only removes a dish's last option group if it gets the whole menu.
      if (groups?.hasDeletions) queue('Erro ao enfileirar sync de opcional excluído', () => enqueueMenu());
      return product;
    });
  }

  deleteProduct(productId: number): void {
    const id = readInput(recordId, productId);
    transaction(() => deleteProducts(eq(products.id, id)));
  }

  toggleProductAvailability({ id, available }: { id: number; available: boolean }): Product | null {
    const change = readInput(productChange, { id, available });
    return transaction(() => {
      queue('Erro ao enfileirar sync de disponibilidade de produto', () =>
        enqueueSync('product', id, 'upsert', 'soon', CHANGED.status),
      );
      const stored = readProduct(change.id);
      return stored ? changeProduct(stored, { available: change.available }) : null;
    });
  }

  reorderProducts(order: SortOrder[]): void {
    transaction(() => {
      const moved = reorder(products, order);
      if (moved.length === 0) return;
      const listed = readProducts(moved).filter(IFOOD.sourceIdOf);
      queue('Erro ao enfileirar sync de reordenacao de produtos', () =>
        enqueueMenu(
          listed.map(({ id }) => id),
          CHANGED.place,
        ),
      );
    });
  }

  /** Changes several products at once. If one change is refused, none is stored. */
  batchQuickUpdate(input: ProductChange[]): void {
    const changes = readInput(productChange.array(), input);
    transaction(() => {
      const before = readProducts(changes.map(({ id }) => id));
      for (const { id, ...columns } of changes) {
        const stored = readProduct(id);
        if (stored) changeProduct(stored, columns);
      }
      queue('Erro ao enfileirar sync de produto (batch)', () => enqueueChanged(before, { urgency: 'now' }));
    });
  }

  /** Puts a category and all its products on or off sale. */
  updateCategoryStatus(change: { categoryId: number; active: boolean }): void {
    const { categoryId: id, active } = readInput(categoryStatus, change);
    transaction(() => {
      const category = db.update(categories).set({ active }).where(eq(categories.id, id)).returning().get();
      if (!category) throw new Refusal('Categoria não encontrada.');
      enqueueSync('category', id, 'upsert', 'now', CHANGED.status);
      // 99Food's menu only contains the categories that were on sale when it was uploaded. So it is uploaded again.
      if (active) enqueueMenu();
      setAvailable(eq(products.categoryId, id), active);
    });
  }

  adjustProductsStatus(change: { productIds: number[]; active: boolean }): void {
    const { productIds, active } = readInput(productsStatus, change);
    transaction(() => setAvailable(inArray(products.id, productIds), active));
  }

  /** Saves the products that the AI has read from photos of a menu. Categories that don't exist yet are created. */
  importSave({ items }: { items: MenuImportItem[] }): void {
    const menu = readInput(menuImportItem.array(), items);
    transaction(() => {
      const categoryIds = new Map<string, number>();
      const ids = menu.map(({ categoryName, needsPreparation, ...product }) => {
        const categoryId = categoryIds.get(categoryName) ?? findOrCreateCategory(categoryName);
        categoryIds.set(categoryName, categoryId);
        return insertProduct({ ...product, categoryId, needsPreparation: needsPreparation ?? true }).id;
      });
      queue('Erro ao enfileirar sync de importacao de cardapio', () => {
        enqueueImported();
        enqueueMenu(ids, CHANGED.ifMissing);
      });
    });
  }

  exportCatalog = exportCatalog;
  importCatalog = importCatalog;
}

let selectProduct: ReturnType<typeof prepareSelect> | undefined;

const prepareSelect = () =>
  db
    .select()
    .from(products)
    .where(eq(products.id, sql.placeholder('id')))
    .prepare();

/** The statement is prepared only once, because preparing it takes much longer than reading the product. */
const readProduct = (id: number): Product | undefined => (selectProduct ??= prepareSelect()).get({ id });

const readProducts = (ids: number[]): Product[] => ids.flatMap((id) => readProduct(id) ?? []);

const dishesOf = (categoryId: number): number[] =>
  db
    .select({ id: products.id })
    .from(products)
    .where(and(eq(products.categoryId, categoryId), isOnTheMenu))
    .all()
    .map(({ id }) => id);

function reorder(table: typeof categories | typeof products, order: SortOrder[]): number[] {
  const move = db
    .update(table)
    .set({ sortOrder: sql`${sql.placeholder('sortOrder')}` })
    .where(and(eq(table.id, sql.placeholder('id')), ne(table.sortOrder, sql.placeholder('sortOrder'))))
    .prepare();
  const rows = readInput(sortOrders, order);
  const moved = new Set(rows.filter((row) => move.run(row).changes > 0));
  return rows.filter((row) => moved.size > 0 && (moved.has(row) || row.sortOrder === 0)).map(({ id }) => id);
}

function insertProduct(columns: typeof products.$inferInsert): Product {
  if (columns.productType !== 'ingredient') claimCode(columns.externalCode);
  const sortOrder = columns.sortOrder ?? placeIn(columns.categoryId);
  return refuseBrokenLink(CATEGORY_IS_GONE, () =>
    db
      .insert(products)
      .values({ ...columns, sortOrder })
      .returning()
      .get(),
  );
}

function changeProduct(
  stored: Product,
  { stockQuantity, ...columns }: Partial<typeof products.$inferInsert>,
  user?: string,
): Product {
  const { id } = stored;
  const change = { ...columns };
  const { externalCode, categoryId = stored.categoryId } = columns;
  if (externalCode !== undefined) {
    if ((columns.productType ?? stored.productType) !== 'ingredient') claimCode(externalCode, stored);
    change.externalCode = withTypedCode(stored.externalCode, externalCode);
  }
  if (categoryId !== stored.categoryId) {
    change.sortOrder ??= placeIn(categoryId);
    enqueueMenu(); // 99Food can't move a single dish to another category, so the whole menu must be uploaded
  }
  // Recipes and the inventory use the average cost if there is one, so a typed cost replaces that as well.
  if (change.costPrice !== undefined && stored.avgCostPrice) change.avgCostPrice ??= change.costPrice;
  if (change.stockUnit !== undefined) convertUnit(stored, change.stockUnit);
  const isOffTheMenu = change.productType === 'ingredient' && stored.productType !== 'ingredient';
  if (isOffTheMenu)
    queue('Erro ao enfileirar sync de produto que virou insumo', () => enqueueSync('product', id, 'delete'));
  if (namesColumns(change)) {
    refuseBrokenLink(CATEGORY_IS_GONE, () => db.update(products).set(change).where(eq(products.id, id)).run());
  }
  applyProductForm(stored, stockQuantity, user);
  return readProduct(id)!;
}

function setAvailable(which: SQL, available: boolean): void {
  const updatedAt = new Date().toISOString();
  const changed = db.update(products).set({ available, soldOut: false, updatedAt }).where(which).returning().all();
  const ids = changed.map(({ id }) => id);
  enqueueSync('product', ids, 'upsert', 'now', CHANGED.status);
}

/** Deletes products. Orders keep the sold items with their names and prices, but lose the reference to the product. */
function deleteProducts(which: SQL): void {
  const deleted = db.select().from(products).where(which).all();
  const ids = deleted.map(({ id }) => id);
  const itemsAt = ({ sourceIdOf, matchedItemOf = sourceIdOf, deletedItemKey = String }: Marketplace) =>
    deleted.flatMap((dish) => (matchedItemOf(dish) ? deletedItemKey(matchedItemOf(dish)) : []));
  const items = [IFOOD, NINEFOOD].flatMap(itemsAt);
  if (items.length > 0) writeSetting('deleted_items', [...readSetting('deleted_items'), ...items]);
  queue('Erro ao enfileirar sync de exclusão de produto', () => enqueueSync('product', ids, 'delete'));
  db.update(orderItems).set({ productId: null }).where(inArray(orderItems.productId, ids)).run();
  refuseBrokenLink('Há estoque ou compras registrados. Desative em vez de excluir.', () =>
    db.delete(products).where(inArray(products.id, ids)).run(),
  );
  // A deleted ingredient no longer counts in the recipes that used it.
  recalcAllRecipeCosts();
}

function findOrCreateCategory(name: string): number {
  const found = db.select({ id: categories.id }).from(categories).where(eq(categories.name, name)).get();
  return found?.id ?? db.insert(categories).values({ name, sortOrder: 99 }).returning({ id: categories.id }).get().id;
}

const withShownCode = <P extends Product>(product: P): P => ({
  ...product,
  externalCode: getDisplayExternalCode(product.externalCode),
});

/**
 * Runs `enqueue`, which queues a menu change for the marketplaces and the web menu. Its errors are only logged, so that
 * our own menu still gets saved.
 */
function queue(failure: string, enqueue: () => void): void {
  try {
    enqueue();
  } catch (error) {
    loggerService.error('Menu', failure, error);
  }
}

export const menuService = new MenuService();
