/** An object that was read from JSON. Its fields are unknown, so check their types before you use them. */
export type JsonRecord = Record<string, unknown>;

/** Finds each text and each number in JSON. Digits inside a text don't count as a number. */
const JSON_TOKEN = /"(?:[^"\\]|\\.)*"|-?\d[\d.eE+-]*/g;

/** Like `JSON.parse`, but returns long integers, such as 99Food's order ids, as texts. Numbers would lose digits. */
export function readJson(text: string): unknown {
  // `JSON.parse` must come first: it refuses invalid JSON, on which the search with `JSON_TOKEN` could take minutes.
  const value: unknown = JSON.parse(text);
  if (!/\d{16}/.test(text)) return value;
  const isTooLong = (token: string) => /^-?\d{16,}$/.test(token) && !Number.isSafeInteger(Number(token));
  return JSON.parse(text.replace(JSON_TOKEN, (token) => (isTooLong(token) ? `"${token}"` : token)));
}

/** Like `readJson`, but returns undefined if the text isn't valid JSON. */
export function parseJson(text: string | null | undefined): unknown {
  try {
    return readJson(text ?? '');
  } catch {
    return undefined;
  }
}

export const isRecord = (value: unknown): value is JsonRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export const recordsOf = (value: unknown): JsonRecord[] => (Array.isArray(value) ? value.filter(isRecord) : []);
