import { z } from 'zod';

import { isRecord, parseJson } from '../utils/json';
import { roundToCents } from '../utils/money';

/** The highest accepted amount, in reais. Sums of far larger amounts would have rounding errors. */
export const MOST_MONEY = 100_000_000;

// Functions that build the fields of the request schemas. `field` is the field's Portuguese name, for error messages.

export const text = (field: string) => z.string(`${field}: informe um texto`);
export const flag = (field: string) => z.boolean(`${field}: escolha sim ou não`);
export const number = (field: string) => z.number(`${field}: informe um número`);
export const wholeNumber = (field: string) => number(field).int(`${field}: informe um número inteiro`);
export const count = (field: string) => wholeNumber(field).min(0, `${field}: não pode ser negativo`);
export const money = (field: string) => number(field).min(0, `${field}: não pode ser negativo`);
export const reais = (field: string) =>
  money(field).max(MOST_MONEY, `${field}: valor alto demais`).transform(roundToCents);

/** These two schemas accept a text that contains a JSON list or a JSON object, as the database stores it. */
export const jsonList = (field: string) =>
  text(field).refine((stored) => Array.isArray(parseJson(stored)), `${field}: informe uma lista`);
export const jsonRecord = (field: string) =>
  text(field).refine((stored) => isRecord(parseJson(stored)), `${field}: não foi possível ler`);

export const reference = (message: string) => z.int(message).positive(message);
export const recordId = reference('Registro não encontrado. Atualize a tela e tente de novo.');

/**
 * A date, with or without a time, such as "2026-12-25" or "2026-12-25T18:30:00Z". Other forms are refused, because
 * SQLite can't compare them.
 */
export const time = (field: string) =>
  z
    .string(`${field}: informe uma data`)
    .refine((value) => TIME.test(value) && !Number.isNaN(Date.parse(value)), `${field}: data inválida`);
const TIME = /^\d{4}-\d\d-\d\d([ T]\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:\d\d)?)?$/;

export const isEmail = (typed: string): boolean => z.email().safeParse(typed).success;
