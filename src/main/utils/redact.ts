import { parseJson } from '@shared/utils/json';

const SECRET_NAME =
  /password|senha|secret|token|authorization|apikey|api_key|bearer|verifier|(pickup|delivery|handover)_?code/i;
/** These also hide in harmless names, as "pin" does in "shipping": they count as words, as in "newPass". */
const SECRET_WORD = /(?<![A-Za-z])(pin|pass|chave|cookie)(?![a-z])|(Pin|Pass|Chave|Cookie)(?![a-z])/;
/** Known by its form: a session is also handed on as a bare argument, without a name. */
const SESSION_TOKEN = /\beyJ[\w-]+\.[\w-]+\.[\w-]+/g;
/** A parameter of an address or of a form body: its name and equals sign, then its value. */
const PARAMETER = /(^|[?&\s])([\w.%[\]-]+=)[^&\s"']*/g;
export const REDACTED = '[REDACTED]';
const LONGEST_TEXT = 5000;

const isSecret = (name: string): boolean => SECRET_NAME.test(name) || SECRET_WORD.test(name);

/**
 * A copy that may stand in a log or leave the house: no secrets, no endless texts, always writable as JSON. It never
 * fails, and the caller's value stays as it is.
 */
export function redact(value: unknown, { longestText = LONGEST_TEXT } = {}): unknown {
  try {
    return copy(value, longestText, []);
  } catch {
    return '[ilegível]'; // a getter that throws, or a nesting too deep to follow
  }
}

/**
 * As `redact`, for what was sent or received: a text that holds a JSON record is read first, or its secrets would
 * stand.
 */
export function redactBody(body: unknown, options?: { longestText?: number }): unknown {
  return redact(typeof body === 'string' ? (parseRecord(body) ?? body) : body, options);
}

/** Hides session tokens, and the secrets among an address's parameters, wherever in the text they stand. */
export function redactText(text: string): string {
  const withoutSessions = text.includes('eyJ') ? text.replace(SESSION_TOKEN, REDACTED) : text;
  if (!withoutSessions.includes('=')) return withoutSessions;
  return withoutSessions.replace(PARAMETER, (parameter, before: string, name: string) =>
    isSecret(name) ? before + name + REDACTED : parameter,
  );
}

function copy(value: unknown, longestText: number, parents: object[]): unknown {
  if (typeof value === 'string') {
    const text = value.length > longestText ? `${value.slice(0, longestText)}...[truncated]` : value;
    return redactText(text);
  }
  if (typeof value === 'bigint') return String(value);
  if (typeof value === 'function') return undefined;
  if (typeof value !== 'object' || value === null) return value;
  if (ArrayBuffer.isView(value) || value instanceof ArrayBuffer) return `[${value.byteLength} bytes]`;
  if (parents.includes(value)) return '[circular]';

  const inside = [...parents, value];
  if (value instanceof Error) return copy(describeError(value), longestText, inside);
  if ('toJSON' in value && typeof value.toJSON === 'function') return copy(value.toJSON(), longestText, inside);
  if (Array.isArray(value)) return value.map((item) => copy(item, longestText, inside));
  return Object.fromEntries(
    Object.entries(value).map(([name, member]) => [
      name,
      isSecret(name) ? REDACTED : copy(member, longestText, inside),
    ]),
  );
}

/** An error's members don't show up in JSON by themselves. */
function describeError({ name, message, stack, cause }: Error) {
  // "fetch failed" says nothing without its cause.
  return { name, message, stack: cause instanceof Error ? `${stack}\nCausa: ${cause.stack}` : stack };
}

function parseRecord(text: string): object | undefined {
  return /^\s*[[{]/.test(text) ? (parseJson(text) as object | undefined) : undefined;
}
