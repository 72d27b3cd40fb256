import { createHash } from 'node:crypto';

/** Computes an id in the form of a UUID from a text, so that an option has the same id each time that it is sent. */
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
