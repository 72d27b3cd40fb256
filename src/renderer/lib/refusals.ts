import type { Failure } from '@shared/types/outcome';

/**
 * Thrown when the back end refuses a request, for example because the register is closed. The window's ErrorTracker
 * sends no error report for it.
 */
export class RequestRefused extends Error {
  override readonly name = 'RequestRefused';
  readonly code: string;

  constructor({ error, code = 'refused' }: Failure) {
    super(error);
    this.code = code;
  }
}

/** What staff read for these codes. The back end's own messages, such as "CAIXA_FECHADO", are meant for programs. */
const TEXTS: Readonly<Record<string, string>> = {
  order_not_found: 'O pedido não existe mais.',
  status_not_allowed: 'O status deste pedido já tinha mudado. Atualize a tela e confira.',
  register_closed: 'O caixa está fechado. Abra o caixa para receber.',
};

export function errorText(error: unknown, fallback = 'Erro desconhecido'): string {
  const { code } = (error ?? {}) as { code?: unknown };
  if (typeof code === 'string' && Object.hasOwn(TEXTS, code)) return TEXTS[code]!;
  // The browser's own errors, such as a TypeError, have English messages, which aren't shown.
  const isOurs = error instanceof RequestRefused || (error instanceof Error && error.name === 'Error');
  const message = isOurs ? error.message : typeof error === 'string' ? error : '';
  return message.replace(/^Error invoking remote method '[^']*': /, '').replace(/^(\w*Error): /, '') || fallback;
}
