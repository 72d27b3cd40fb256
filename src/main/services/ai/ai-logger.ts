/*
 * Writes one block of text per AI answer to the AI log file, framed by lines of 80 equals signs.
 * `AiService.ask` calls it only while the chat still exists, because the block contains the
 * customer's messages.
 */
import type { ChatLine } from '@shared/channels/ai';

import { aiLogFile, appendToLog } from '../logging/log-files';
import type { AiCompletion } from './ai-metrics.service';

const RULE = '='.repeat(80);

export interface AiInteraction {
  /**
   * `ask` passes the context data as a JSON string, so it appears in the log as escaped JSON
   * inside JSON.
   */
  systemPrompt: string;
  userMessage: string;
  history: ChatLine[];
  responseRaw: string;
  /**
   * If this is undefined, the log shows 0 for all three counts, so 0 can also mean unknown.
   */
  usage: AiCompletion['usage'];
  model: string;
}

/** Logs what the AI model was asked and what it answered, in a file that staff and support can read. */
export const AiLogger = {
  logInteraction({ systemPrompt, userMessage, history, responseRaw, usage, model }: AiInteraction): void {
    // An error must not get out: `ask` would rethrow it, and the customer would lose an answer
    // that had already arrived.
    try {
      const block = [
        RULE,
        `TIMESTAMP: ${new Date().toLocaleString('pt-BR')}`,
        `MODELO: ${model}`,
        RULE,
        '',
        '>>> DADOS BRUTOS ENVIADOS AO PROVEDOR:',
        JSON.stringify({ systemPrompt, history, userMessage }, null, 2),
        '',
        '<<< RESPOSTA BRUTA RECEBIDA DO PROVEDOR:',
        responseRaw,
        '',
        'MÉTRICAS DE TOKENS:',
        `- Prompt: ${usage?.promptTokens ?? 0}`,
        `- Completion: ${usage?.completionTokens ?? 0}`,
        `- Total: ${usage?.totalTokens ?? 0}`,
        '',
        RULE,
        '\n\n\n',
      ];
      appendToLog(aiLogFile, block.join('\n'));
    } catch (error) {
      console.error('[AiLogger] Falha ao gravar log de interação:', error);
    }
  },
};
