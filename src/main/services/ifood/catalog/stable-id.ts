import { createHash } from 'node:crypto';

/** The same text always gives the same UUID, so an option keeps its id at iFood. */
export function getDeterministicUUID(input: string): string {
  const hash = createHash('sha1').update(input).digest('hex');
  const variant = ((parseInt(hash.charAt(16), 16) & 3) | 8).toString(16);
  return [
    hash.slice(0, 8),
    hash.slice(8, 12),
    `4${hash.slice(13, 16)}`,
    variant + hash.slice(17, 20),
    hash.slice(20, 32),
  ].join('-');
}
