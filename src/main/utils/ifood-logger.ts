import { appendToLog, ifoodLogFile } from '../services/logging/log-files';
import { REDACTED, redactBody, redactText } from './redact';

export interface IFoodInteraction {
  /** What the request was for: `ORDER_CONFIRM`, `POLLING_EVENTS` and others. */
  type: string;
  /** The HTTP method, or "INTERNAL" for a step that sends no request. */
  method: string;
  url: string;
  status?: number;
  duration?: number;
  body?: unknown;
  response?: unknown;
}

const RULE = '='.repeat(80);

/** Logs requests to iFood and the responses, in a layout that support staff can read. Only secrets are left out. */
export const IFoodLogger = {
  logInteraction({ type, method, url, status, duration, body, response }: IFoodInteraction): void {
    try {
      const block = [
        RULE,
        `TIMESTAMP: ${new Date().toLocaleString('pt-BR')}`,
        `TIPO: ${type}`,
        `REQUISIÇÃO: [${method}] ${redactText(url)}`,
        `STATUS: ${status || 'N/A'} (${duration ? `${duration}ms` : '?'})`,
        RULE,
        '',
        '>>> JSON ENVIADO (BODY):',
        inFull(body) ?? 'Nenhum corpo enviado',
        '',
        '<<< JSON RECEBIDO (RESPOSTA):',
        inFull(response) ?? 'Nenhuma resposta recebida',
        '',
        RULE,
        '\n\n\n',
      ];
      appendToLog(ifoodLogFile, block.join('\n'));
    } catch (error) {
      console.error('[IFoodLogger] Falha ao gravar log de interação:', error);
    }
  },
};

function inFull(value: unknown): string | undefined {
  if (value === undefined || value === null || value === '') return undefined;
  const safe = redactBody(value, { longestText: Infinity });
  if (typeof safe === 'string') return safe;
  const json = JSON.stringify(safe, null, 2);
  // A JSON text is logged exactly as it was sent, unless a secret had to be removed from it.
  return typeof value === 'string' && !json.includes(REDACTED) ? value : json;
}
