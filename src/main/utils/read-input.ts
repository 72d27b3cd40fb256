import { Refusal } from '@main/utils/errors';
import { z } from 'zod';

// Switches Zod's own error messages to Portuguese, because staff read them.
z.config(z.locales.ptBR());

/** Checks a request's data against the schema and removes fields that the schema doesn't have. Refuses invalid data. */
export function readInput<Schema extends z.ZodType>(schema: Schema, input: unknown): z.output<Schema> {
  const read = schema.safeParse(input);
  if (read.success) return read.data;
  throw new Refusal(read.error.issues[0]?.message ?? 'Dados inválidos');
}

/** True if the change sets at least one column. Without any, an SQL update would be invalid. */
export const namesColumns = (change: object): boolean => Object.values(change).some((value) => value !== undefined);
