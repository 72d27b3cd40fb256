import { STATUS_CODES } from 'node:http';

interface RefusalOptions extends ErrorOptions {
  /** What callers that treat one refusal apart go by. */
  code?: string;
}

/**
 * What the restaurant's rules or its surroundings don't allow, with the Portuguese text for whoever asked. It is an
 * answer, not a fault of ours: it is logged as information and reported to nobody.
 */
export class Refusal extends Error {
  override readonly name = 'Refusal';
  readonly code: string | undefined;

  constructor(message: string, { code, ...options }: RefusalOptions = {}) {
    super(message, options);
    this.code = code;
  }
}

export const isRefusal = (error: unknown, code?: string): error is Refusal =>
  error instanceof Refusal && (code === undefined || error.code === code);

/**
 * Rows may name each other, and the database breaks no such link: where the action would, it is refused with this text.
 */
export function refuseBrokenLink<Result>(text: string, action: () => Result): Result {
  try {
    return action();
  } catch (error) {
    const isLink = (error as { code?: unknown }).code === 'SQLITE_CONSTRAINT_FOREIGNKEY';
    throw isLink ? new Refusal(text, { cause: error }) : error;
  }
}

/** What was thrown, in its own words: for logs. People read `textFor`. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** What an HTTP status means: "Forbidden". */
export const statusText = (status: number): string => STATUS_CODES[status] ?? String(status);

/** What Node and SQLite name a failure by: "ENOSPC", "SQLITE_BUSY". */
export const codeOf = (error: unknown): string => String((error as { code?: unknown } | undefined)?.code ?? '');

/** The database's file can be read, and makes no sense. */
export const isDamage = (error: unknown): boolean =>
  /^SQLITE_(CORRUPT|NOTADB|IOERR_(READ|SHORT_READ|CORRUPTFS|DATA))/.test(codeOf(error));

/** The disk or its rights are to blame, not what was to be written. */
export const isStorageFailure = (error: unknown): boolean =>
  /^(SQLITE_(FULL|CANTOPEN|READONLY|IOERR|PERM|BUSY|LOCKED)|(ENOSPC|EDQUOT|EACCES|EPERM|EBUSY|EROFS|EIO|ENOTDIR)$)/.test(
    codeOf(error),
  );

const NO_SPACE = 'Não há espaço no disco deste computador. Libere espaço e tente de novo.';
const NOW_RESTORING = 'Um backup está sendo restaurado. Aguarde o ZarnFood reiniciar e tente de novo.';
const FILE_IN_USE = 'Outro programa está usando o arquivo. Aguarde um momento e tente de novo.';
const NO_CONNECTION = 'Sem conexão com a internet. Verifique a rede e tente de novo.';
const NO_ANSWER = 'O servidor não respondeu a tempo. Tente de novo em instantes.';
const OUTDATED = 'Isto não combina com o que já está gravado. Atualize a tela e tente de novo.';
const UNEXPECTED = 'Algo deu errado no ZarnFood. Tente de novo; se continuar, chame o suporte.';

/** What SQLite, Node and the network call their failures, and what a cashier can do about them. */
const SYSTEM_FAILURES: [code: RegExp, text: string][] = [
  [/^(SQLITE_FULL|ENOSPC|EDQUOT)$/, NO_SPACE],
  [/^SQLITE_CONSTRAINT_(FOREIGNKEY|UNIQUE)$/, OUTDATED],
  [/^SQLITE_READONLY/, NOW_RESTORING],
  [/^(EBUSY|EPERM|EACCES|SQLITE_BUSY.*|SQLITE_LOCKED.*)$/, FILE_IN_USE],
  [/^(SQLITE_CORRUPT.*|SQLITE_NOTADB)$/, 'O banco de dados está danificado. Restaure um backup em Configurações.'],
  [/^(ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ECONNRESET|EHOSTUNREACH|ENETUNREACH|UND_ERR_SOCKET)$/, NO_CONNECTION],
  [/^(ETIMEDOUT|UND_ERR_.*TIMEOUT)$/, NO_ANSWER],
  [/^ENOENT$/, 'O arquivo não foi encontrado.'],
  [/^(Z_DATA_ERROR|Z_BUF_ERROR)$/, 'O arquivo está danificado e não pode ser lido.'],
];

/** What a person may read of a failure: a refusal's own text, and never what the system says in English. */
export function textFor(error: unknown): string {
  for (let cause = error; cause instanceof Error; cause = cause.cause) {
    if (cause instanceof Refusal) return cause.message;
    const code = codeOf(cause);
    const known = SYSTEM_FAILURES.find(([pattern]) => pattern.test(code));
    if (known) return known[1];
    if (cause.name === 'TimeoutError') return NO_ANSWER;
  }
  return UNEXPECTED;
}
