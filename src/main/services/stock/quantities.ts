import { Refusal } from '@main/utils/errors';
/**
 * Stored quantities have at most 6 decimals: a kilo less ten times 0.1 is nothing left, not 0.0000000000000001.
 */
export const roundQuantity = (quantity: number): number => Math.round(quantity * 1e6) / 1e6 + 0;

/** What a browser sends has no types at run time. */
export function assertAmount(value: unknown, what: string, minimum = -Infinity): void {
  if (!Number.isFinite(value) || (value as number) < minimum) throw new Refusal(`${what}: valor inválido`);
}
