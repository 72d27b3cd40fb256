import { recordsOf } from '@shared/utils/json';
import { z } from 'zod';

import { readableName } from '../customers/names';

/**
 * Schemas for the fields of a marketplace's order. Most of them replace an unexpected value with a default such as 0,
 * so that the rest of the order can still be read.
 */
export const text = z
  .union([z.string(), z.number().transform(String)])
  .nullish()
  .catch(null);
export const personName = text.transform((name) => name && readableName(name));
export const number = z.coerce.number().catch(0);
export const quantity = z.coerce.number().positive().catch(1);
export const record = z.record(z.string(), z.unknown()).catch({});
export const listOf = <Schema extends z.ZodType>(element: Schema) =>
  z.preprocess(recordsOf, z.array(element)).catch([]);
/** For a list without which an order is useless, such as its items: an empty list is an error. */
export const nonEmptyListOf = <Schema extends z.ZodType>(element: Schema) =>
  z.preprocess(recordsOf, z.array(element).min(1));
/**
 * For a marketplace's menu: one entry that can't be parsed makes the whole menu invalid. If only the entry were left
 * out, ZarnFood would treat the item as deleted, and change the marketplace's menu by mistake.
 */
export const strictListOf = <Schema extends z.ZodType>(element: Schema) =>
  z
    .array(element)
    .nullish()
    .transform((list) => list ?? []);
