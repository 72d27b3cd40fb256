import { db } from '@main/db';
import { cashCategories } from '@shared/db/schema';
import { eq } from 'drizzle-orm';

type CategoryType = NonNullable<(typeof cashCategories.$inferInsert)['type']>;

/** One of that name that somebody made is used as it is, whatever its type. */
export function getOrCreateCategory(name: string, type: CategoryType = 'expense'): number {
  const known = db.select({ id: cashCategories.id }).from(cashCategories).where(eq(cashCategories.name, name)).get();
  return known?.id ?? db.insert(cashCategories).values({ name, type }).returning({ id: cashCategories.id }).get().id;
}
