import type { Failure } from '@shared/types/outcome';

/** What the back end answered instead of doing what it was asked. */
export class RequestRefused extends Error {
  override readonly name = 'RequestRefused';
  readonly code: string;

  constructor({ error, code = 'refused' }: Failure) {
    super(error);
    this.code = code;
  }
}

/** Refusals whose own words are for programs. */
const TEXTS: Readonly<Record<string, string>> = {
  order_not_found: 'O pedido não existe mais.',
  status_not_allowed: 'O pedido já tinha mudado de situação.',
  register_closed: 'O caixa está fechado. Abra o caixa para receber.',
};

/**
 * What a failed request says to a person: the shell puts the channel's name before the message. What the browser itself
 * throws (a TypeError, a DOMException) is in English, and for the log.
 */
export function errorText(error: unknown, unknown = 'Erro desconhecido'): string {
  const { code } = (error ?? {}) as { code?: unknown };
  if (typeof code === 'string' && Object.hasOwn(TEXTS, code)) return TEXTS[code]!;
  const isOurs = error instanceof RequestRefused || (error instanceof Error && error.name === 'Error');
  const message = isOurs ? error.message : typeof error === 'string' ? error : '';
  return message.replace(/^Error invoking remote method '[^']*': /, '').replace(/^(\w*Error): /, '') || unknown;
}
