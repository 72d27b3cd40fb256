/** What others stored or sent, before anybody has looked at it. */
export type JsonRecord = Record<string, unknown>;

/** A text, or a number outside of one. */
const JSON_TOKEN = /"(?:[^"\\]|\\.)*"|-?\d[\d.eE+-]*/g;

/**
 * As `JSON.parse`, but a whole number that a number can't hold is read as text: 99Food's orders have 19 digits, and the
 * last ones would be lost.
 */
export function readJson(text: string): unknown {
  // First: in what only looks like JSON, a text that never ends would take the tokens' pattern minutes.
  const value: unknown = JSON.parse(text);
  if (!/\d{16}/.test(text)) return value;
  const isTooLong = (token: string) => /^-?\d{16,}$/.test(token) && !Number.isSafeInteger(Number(token));
  return JSON.parse(text.replace(JSON_TOKEN, (token) => (isTooLong(token) ? `"${token}"` : token)));
}

/** Undefined when it isn't JSON. */
export function parseJson(text: string | null | undefined): unknown {
  try {
    return readJson(text ?? '');
  } catch {
    return undefined;
  }
}

export const isRecord = (value: unknown): value is JsonRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** The records of a list; what is no list has none. */
export const recordsOf = (value: unknown): JsonRecord[] => (Array.isArray(value) ? value.filter(isRecord) : []);
