import { Refusal } from '@main/utils/errors';

/**
 * Refuses a value that isn't a number of at least `minimum`. It may come from a browser, where types aren't checked.
 */
export function assertAmount(value: unknown, field: string, minimum = -Infinity): void {
  if (!Number.isFinite(value) || (value as number) < minimum) throw new Refusal(`${field}: valor inválido`);
}
