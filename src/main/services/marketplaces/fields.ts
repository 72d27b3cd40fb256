import { recordsOf } from '@shared/utils/json';
import { z } from 'zod';

import { readableName } from '../customers/names';

/** What an order from outside is made of. One strange member is no reason to lose it: it reads as if it weren't there. */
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
/** For what an order is nothing without. */
export const nonEmptyListOf = <Schema extends z.ZodType>(element: Schema) =>
  z.preprocess(recordsOf, z.array(element).min(1));
/** For a menu, which is read whole or not at all: what stands in it may be changed there. */
export const strictListOf = <Schema extends z.ZodType>(element: Schema) =>
  z
    .array(element)
    .nullish()
    .transform((list) => list ?? []);
