import { db } from '@main/db';
import type { categories, products } from '@shared/db/schema';
import { eq } from 'drizzle-orm';

/**
 * The number by which a marketplace knows a row that isn't here, if nobody else has it now: a menu that comes back to a
 * new computer is the same one when it is uploaded again, and not a second one beside it.
 */
export function formerId(table: typeof categories | typeof products, tie: string | undefined): number | undefined {
  if (!/^[1-9]\d{0,8}$/.test(tie ?? '')) return undefined;
  const id = Number(tie);
  return db.select({ id: table.id }).from(table).where(eq(table.id, id)).get() ? undefined : id;
}
