import { Refusal } from '@main/utils/errors';
import type { ChatLine } from '@shared/channels/ai';
import { z } from 'zod';

import { cloudAccountService } from '../cloud-account.service';
import { centralServer } from '../cloud/central-server';
import { loggerService } from '../logger.service';
import type { AiCompletion } from './ai-metrics.service';
import type { ContextData } from './prompt-builder';

/**
 * The timeout is long, because the central server may queue the request, or send it to the AI provider several times.
 */
const ANSWER_LIMIT_MS = 90_000;

const QUOTA = 'Limite de uso da API excedido (Quota). O servidor está tentando processar.';
const EXPIRED = 'O acesso à IA expirou. Saia e entre de novo com e-mail e senha.';
const NO_TOKEN = 'A IA precisa da conta do restaurante. Saia e entre de novo com e-mail e senha.';
const NO_TEXT = 'O modelo não retornou uma resposta em texto válida pelo proxy.';

/** Thrown if the AI model gave no answer. `status` is the HTTP status of its error, or 500 if there is none. */
export class AiError extends Refusal {
  readonly status: number;

  constructor(message: string, status: number) {
    super(message);
    this.status = status;
  }

  get isTemporary(): boolean {
    return this.status === 429 || this.status >= 500;
  }
}

const tokens = z.number().catch(0);
const reply = z.object({
  success: z.literal(true),
  response: z
    .object({
      text: z.string().optional().catch(undefined),
      model: z.string().optional().catch(undefined),
      usage: z
        .object({ promptTokens: tokens, completionTokens: tokens, totalTokens: tokens })
        .optional()
        .catch(undefined),
    })
    .optional()
    .catch(undefined),
});

export interface AiQuestion {
  contextData: ContextData;
  history: ChatLine[];
  userMessage: string;
}

/** Asks the AI model through the central server, which adds the model's instructions and the API key. */
export class GeminiProvider {
  private readonly modelName: string;

  constructor(modelName = 'gemini-1.5-flash') {
    this.modelName = modelName;
  }

  /**
   * Asks the AI through the central server. Throws an `AiError` if there is no token, or if the server refuses or
   * doesn't answer.
   */
  async complete({ contextData, history, userMessage }: AiQuestion): Promise<AiCompletion> {
    const token = cloudAccountService.getAiToken();
    if (!token) throw new AiError(NO_TOKEN, 500);
    const answer = await centralServer.post('/api/ai/chat', {
      body: { contextData, history, userMessage, attachments: [] },
      token,
      timeoutMs: ANSWER_LIMIT_MS,
      reply,
    });
    if (answer.kind !== 'accepted') {
      const status = answer.kind === 'unconfirmed' ? 500 : (answer.status ?? 500);
      const failure = errorOf(status, answer.error || 'Erro desconhecido do servidor de IA');
      loggerService.warn('AI', '[Proxy IA] Erro na requisição', failure);
      throw failure;
    }
    const { text, usage, model } = answer.reply.response ?? {};
    if (!text) throw new AiError(NO_TEXT, 500);
    return { text, usage, model: model || this.modelName };
  }
}

function errorOf(status: number, message: string): AiError {
  if (status === 429 || message.includes('429')) return new AiError(QUOTA, 429);
  return new AiError(status === 401 ? EXPIRED : message, status);
}
