import { phoneDigits, plain } from '@shared/utils/search';
import { type SQL, type SQLWrapper, sql } from 'drizzle-orm';

import { sqlite } from './connection';

// To SQLite alone, "é" isn't "e". These compare 20,000 names in some 15 ms.
sqlite.function('plain', { deterministic: true }, (text: string | null) => text && plain(text));
sqlite.function('phone_digits', { deterministic: true }, phoneDigits);

/** Compares as the screens' own searches do. */
export const mentions = (column: SQLWrapper, search: string): SQL =>
  sql`instr(plain(${column}), ${plain(search.trim())})`;

/** Ten digits may be a part of a mobile's eleven, or the whole of it without the ninth. */
export const phoneMentions = (column: SQLWrapper, digits: string): SQL => {
  const isPart = sql`instr(phone_digits(${column}), ${digits})`;
  return phoneDigits(digits) === digits ? isPart : sql`(${isPart} OR ${isPhone(column, digits)})`;
};

export const isPhone = (column: SQLWrapper, phone: string): SQL => sql`phone_digits(${column}) = ${phoneDigits(phone)}`;

/** One parameter, however many ids. */
export const isAmong = (column: SQLWrapper, ids: number[]): SQL =>
  sql`${column} IN (SELECT value FROM json_each(${JSON.stringify(ids)}))`;
