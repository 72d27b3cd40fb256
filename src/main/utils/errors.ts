import { STATUS_CODES } from 'node:http';

interface RefusalOptions extends ErrorOptions {
  /** Lets callers recognise this refusal, for example "wrong_credentials". */
  code?: string;
}

/** An expected error, such as a closed register. Users see its Portuguese message, but no error report is sent. */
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

/** Runs an action such as deleting a row. Throws a `Refusal` with `text` if other rows refer to that row. */
export function refuseBrokenLink<Result>(text: string, action: () => Result): Result {
  try {
    return action();
  } catch (error) {
    const isLink = (error as { code?: unknown }).code === 'SQLITE_CONSTRAINT_FOREIGNKEY';
    throw isLink ? new Refusal(text, { cause: error }) : error;
  }
}

/** Returns the error's own message, which is often in English. Use it for logs, and `textFor` for what staff read. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

export const statusText = (status: number): string => STATUS_CODES[status] ?? String(status);

/** Returns the code that Node or SQLite gives an error, such as "ENOSPC" or "SQLITE_BUSY", or an empty text. */
export const codeOf = (error: unknown): string => String((error as { code?: unknown } | undefined)?.code ?? '');

/** True if the database file is damaged, or a part of it can't be read. */
export const isDamage = (error: unknown): boolean =>
  /^SQLITE_(CORRUPT|NOTADB|IOERR_(READ|SHORT_READ|CORRUPTFS|DATA))/.test(codeOf(error));

/** True if a file can't be read or written, for example because the disk is full. */
export const isStorageFailure = (error: unknown): boolean =>
  /^(SQLITE_(FULL|CANTOPEN|READONLY|IOERR|PERM|BUSY|LOCKED)|(ENOSPC|EDQUOT|EACCES|EPERM|EBUSY|EROFS|EIO|ENOTDIR)$)/.test(
    codeOf(error),
  );

const NO_SPACE = 'Não há espaço no disco deste computador. Libere espaço e tente de novo.';
const NOW_RESTORING = 'Um backup está sendo restaurado. Aguarde o ZarnFood reiniciar e tente de novo.';
const FILE_IN_USE = 'Outro programa está usando o arquivo. Aguarde um momento e tente de novo.';
const NO_CONNECTION = 'Sem conexão com a internet. Verifique a rede e tente de novo.';
const NO_ANSWER = 'O servidor não respondeu a tempo. Tente de novo em instantes.';
const OUTDATED = 'Estes dados já existem ou mudaram em outra tela. Atualize a tela e tente de novo.';
const UNEXPECTED = 'Algo deu errado no ZarnFood. Tente de novo; se continuar, chame o suporte.';

const SYSTEM_FAILURES: [code: RegExp, text: string][] = [
  [/^(SQLITE_FULL|ENOSPC|EDQUOT)$/, NO_SPACE],
  [/^SQLITE_CONSTRAINT_(FOREIGNKEY|UNIQUE)$/, OUTDATED],
  [/^SQLITE_READONLY/, NOW_RESTORING],
  [/^(EBUSY|EPERM|EACCES|SQLITE_BUSY.*|SQLITE_LOCKED.*)$/, FILE_IN_USE],
  [/^(SQLITE_CORRUPT.*|SQLITE_NOTADB)$/, 'O banco de dados está danificado. Restaure um backup em Configurações.'],
  [/^(ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ECONNRESET|EHOSTUNREACH|ENETUNREACH|UND_ERR_SOCKET)$/, NO_CONNECTION],
  [/^(ETIMEDOUT|UND_ERR_.*TIMEOUT)$/, NO_ANSWER],
  [/^ENOENT$/, 'O arquivo não foi encontrado. Ele pode ter sido movido ou excluído.'],
  [/^(Z_DATA_ERROR|Z_BUF_ERROR)$/, 'O arquivo está danificado e não pode ser lido. Escolha outro.'],
];

/** Returns the Portuguese text that staff read about an error. */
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
