import { Refusal } from '@main/utils/errors';
import { z } from 'zod';

// What a schema has no text of its own for is read by people too.
z.config(z.locales.ptBR());

/** What a caller sent, once it is known to be what it should be. Columns that no table has are dropped. */
export function readInput<Schema extends z.ZodType>(schema: Schema, input: unknown): z.output<Schema> {
  const read = schema.safeParse(input);
  if (read.success) return read.data;
  throw new Refusal(read.error.issues[0]?.message ?? 'Dados inválidos');
}

/** An update that names no column would not be valid SQL. */
export const namesColumns = (change: object): boolean => Object.values(change).some((value) => value !== undefined);
