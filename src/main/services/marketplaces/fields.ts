import { recordsOf } from '@shared/utils/json';
import { z } from 'zod';

import { readableName } from '../customers/names';

/*
 * Schemas for the fields of marketplaces' orders and menus. Most replace an unexpected value with a default, so that
 * one bad field doesn't make the whole order unreadable.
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
/**
 * Like `listOf`, but fails if the list is empty or missing. Used for lists that every order needs, such as its items.
 */
export const nonEmptyListOf = <Schema extends z.ZodType>(element: Schema) =>
  z.preprocess(recordsOf, z.array(element).min(1));
export const strictListOf = <Schema extends z.ZodType>(element: Schema) =>
  z
    .array(element)
    .nullish()
    .transform((list) => list ?? []);
