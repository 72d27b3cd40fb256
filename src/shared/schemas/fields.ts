import { z } from 'zod';

import { isRecord, parseJson } from '../utils/json';
import { roundToCents } from '../utils/money';

/** What requests are made of. Each says in Portuguese what is wrong with it; numbers are never infinite. */

/** Beyond any restaurant's sums, and small enough that they can be added up. */
export const MOST_MONEY = 100_000_000;

export const text = (field: string) => z.string(`${field}: informe um texto`);
export const flag = (field: string) => z.boolean(`${field}: escolha sim ou não`);
export const number = (field: string) => z.number(`${field}: informe um número`);
export const wholeNumber = (field: string) => number(field).int(`${field}: informe um número inteiro`);
export const count = (field: string) => wholeNumber(field).min(0, `${field}: não pode ser negativo`);
export const money = (field: string) => number(field).min(0, `${field}: não pode ser negativo`);
/** As it is charged: to the cent. */
export const cents = (field: string) =>
  money(field).max(MOST_MONEY, `${field}: valor alto demais`).transform(roundToCents);

/** These are stored as JSON's text. */
export const jsonList = (field: string) =>
  text(field).refine((stored) => Array.isArray(parseJson(stored)), `${field}: informe uma lista`);
export const jsonRecord = (field: string) =>
  text(field).refine((stored) => isRecord(parseJson(stored)), `${field}: não foi possível ler`);

export const reference = (message: string) => z.int(message).positive(message);
export const recordId = reference('Código interno inválido');

/** In either of the forms in which times are stored; what the database can't read would drop out of its day. */
export const time = (field: string) =>
  z
    .string(`${field}: informe uma data`)
    .refine((value) => TIME.test(value) && !Number.isNaN(Date.parse(value)), `${field}: data inválida`);
const TIME = /^\d{4}-\d\d-\d\d([ T]\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:\d\d)?)?$/;

export const isEmail = (typed: string): boolean => z.email().safeParse(typed).success;
