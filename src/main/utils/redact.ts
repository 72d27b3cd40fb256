import { parseJson } from '@shared/utils/json';

const SECRET_NAME =
  /password|senha|secret|token|authorization|apikey|api_key|bearer|verifier|(pickup|delivery|handover)_?code/i;
/** Matches the names of secret fields, such as "pin" and "newPin", but not "shipping", which only contains "pin". */
const SECRET_WORD = /(?<![A-Za-z])(pin|pass|chave|cookie)(?![a-z])|(Pin|Pass|Chave|Cookie)(?![a-z])/;
/** Finds session tokens that were logged without a field name. They are JWTs, which begin with "eyJ". */
const SESSION_TOKEN = /\beyJ[\w-]+\.[\w-]+\.[\w-]+/g;
/**
 * Finds each parameter of a URL or form. The groups keep its name and equals sign, so that only the value is replaced.
 */
const PARAMETER = /(^|[?&\s])([\w.%[\]-]+=)[^&\s"']*/g;
export const REDACTED = '[REDACTED]';
const LONGEST_TEXT = 5000;

const isSecret = (name: string): boolean => SECRET_NAME.test(name) || SECRET_WORD.test(name);

/** Returns a copy for a log or an error report, without secrets. It can always be converted to JSON. */
export function redact(value: unknown, { longestText = LONGEST_TEXT } = {}): unknown {
  try {
    return copy(value, longestText, []);
  } catch {
    return '[ilegível]'; // a getter has thrown, or the value is nested too deeply
  }
}

/** Returns a body without its secrets. JSON text is parsed first, so that `redact` can find them by field name. */
export function redactBody(body: unknown, options?: { longestText?: number }): unknown {
  return redact(typeof body === 'string' ? (parseRecord(body) ?? body) : body, options);
}

/** Removes session tokens from the text, and the values of secret parameters such as "password=...". */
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

/** Copies an error's fields into an ordinary object, because `JSON.stringify` turns an error into `{}`. */
function describeError({ name, message, stack, cause }: Error) {
  // The cause's stack is added, because a message such as "fetch failed" doesn't say what went wrong.
  return { name, message, stack: cause instanceof Error ? `${stack}\nCausa: ${cause.stack}` : stack };
}

function parseRecord(text: string): object | undefined {
  return /^\s*[[{]/.test(text) ? (parseJson(text) as object | undefined) : undefined;
}
