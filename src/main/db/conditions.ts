import { phoneDigits, phoneMentions as isMentioned, plain } from '@shared/utils/search';
import { type Placeholder, type SQL, type SQLWrapper, sql } from 'drizzle-orm';

import { sqlite } from './connection';

sqlite.function('plain', { deterministic: true }, (text: string | null) => text && plain(text));
sqlite.function('phone_digits', { deterministic: true }, phoneDigits);
sqlite.function('phone_mentions', { deterministic: true }, (phone: string, digits: string) =>
  Number(isMentioned(phone, digits)),
);

/** True if the column contains the search text, whatever the accents and capitals. */
export const mentions = (column: SQLWrapper, search: string): SQL =>
  sql`instr(plain(${column}), ${plain(search.trim())})`;

/** Sorts as staff expect: Água, arroz, Coca-Cola. SQLite's own order puts capitals first and accents last. */
export const byName = (column: SQLWrapper): SQL => sql`plain(${column})`;

export const phoneMentions = (column: SQLWrapper, digits: string): SQL => sql`phone_mentions(${column}, ${digits})`;

export const isPhone = (column: SQLWrapper, phone: string): SQL => sql`phone_digits(${column}) = ${phoneDigits(phone)}`;

/** Passes all ids as one JSON parameter, because SQLite limits the number of parameters. */
export const isAmong = (column: SQLWrapper, ids: number[] | Placeholder): SQL =>
  sql`${column} IN (SELECT value FROM json_each(${Array.isArray(ids) ? JSON.stringify(ids) : ids}))`;
