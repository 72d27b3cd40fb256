import { Refusal } from '@main/utils/errors';
import { roundToCents } from '@shared/utils/money';

/** What a browser sends has no types at run time: an amount of money is a number and never below 0. */
export function readMoney(value: unknown, what: string): number {
  if (typeof value !== 'number' || !Number.isFinite(value) || value < 0) throw new Refusal(`${what}: valor inválido`);
  return roundToCents(value);
}

export function readQuantity(value: unknown, what: string): number {
  if (!Number.isSafeInteger(value) || (value as number) < 0) throw new Refusal(`${what}: quantidade inválida`);
  return value as number;
}
