import { Refusal } from '@main/utils/errors';

/** What a browser sends has no types at run time. */
export function assertAmount(value: unknown, what: string, minimum = -Infinity): void {
  if (!Number.isFinite(value) || (value as number) < minimum) throw new Refusal(`${what}: valor inválido`);
}
