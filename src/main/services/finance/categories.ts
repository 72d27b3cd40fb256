import { db } from '@main/db';
import { Refusal, refuseBrokenLink } from '@main/utils/errors';
import { namesColumns, readInput } from '@main/utils/read-input';
import type { CashCategory } from '@shared/channels/cash';
import type { CategoryInput } from '@shared/channels/financial';
import { cashCategories, financialRecords } from '@shared/db/schema';
import { categoryChange, newCategory } from '@shared/schemas/finance';
import { asc, eq } from 'drizzle-orm';

type CategoryType = NonNullable<(typeof cashCategories.$inferInsert)['type']>;

/**
 * Returns the id of a category for automatic entries, such as "Receita iFood". Creates the category if it doesn't
 * exist.
 */
export function getOrCreateCategory(name: string, type: CategoryType = 'expense'): number {
  const known = db.select({ id: cashCategories.id }).from(cashCategories).where(eq(cashCategories.name, name)).get();
  return (
    known?.id ??
    db.insert(cashCategories).values({ name, type, automatic: true }).returning({ id: cashCategories.id }).get().id
  );
}

/** All categories, including those that are hidden at the register. */
export const listCategories = (): CashCategory[] =>
  db.select().from(cashCategories).orderBy(asc(cashCategories.id)).all();

export function upsertCategory({ id, ...category }: CategoryInput): void {
  if (id === undefined) {
    db.insert(cashCategories).values(readInput(newCategory, category)).run();
    return;
  }
  const change = readInput(categoryChange, category);
  if (!namesColumns(change)) return;
  const { changes } = db.update(cashCategories).set(change).where(eq(cashCategories.id, id)).run();
  if (changes === 0) throw new Refusal('Categoria não encontrada. Atualize a tela.');
}

export function deleteCategory(id: number): void {
  const isUsed = db
    .select({ id: financialRecords.id })
    .from(financialRecords)
    .where(eq(financialRecords.categoryId, id))
    .limit(1)
    .get();
  if (isUsed) throw new Refusal('Esta categoria possui lançamentos vinculados e não pode ser excluída.');
  refuseBrokenLink('Esta categoria está em uso no caixa ou em outra categoria e não pode ser excluída.', () =>
    db.delete(cashCategories).where(eq(cashCategories.id, id)).run(),
  );
}
