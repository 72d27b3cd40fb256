import { phoneDigits, phoneMentions as isMentioned, plain } from '@shared/utils/search';
import { type Placeholder, type SQL, type SQLWrapper, sql } from 'drizzle-orm';

import { sqlite } from './connection';

// To SQLite alone, "é" isn't "e". These compare 20,000 names in some 15 ms.
sqlite.function('plain', { deterministic: true }, (text: string | null) => text && plain(text));
sqlite.function('phone_digits', { deterministic: true }, phoneDigits);
sqlite.function('phone_mentions', { deterministic: true }, (phone: string, digits: string) =>
  Number(isMentioned(phone, digits)),
);

/** Compares as the screens' own searches do. */
export const mentions = (column: SQLWrapper, search: string): SQL =>
  sql`instr(plain(${column}), ${plain(search.trim())})`;

/** Água, arroz, Coca-Cola: bytes would put capitals first and accents last. */
export const byName = (column: SQLWrapper): SQL => sql`plain(${column})`;

export const phoneMentions = (column: SQLWrapper, digits: string): SQL => sql`phone_mentions(${column}, ${digits})`;

export const isPhone = (column: SQLWrapper, phone: string): SQL => sql`phone_digits(${column}) = ${phoneDigits(phone)}`;

/** One parameter, however many ids. In a statement that is kept, a placeholder for their JSON. */
export const isAmong = (column: SQLWrapper, ids: number[] | Placeholder): SQL =>
  sql`${column} IN (SELECT value FROM json_each(${Array.isArray(ids) ? JSON.stringify(ids) : ids}))`;
