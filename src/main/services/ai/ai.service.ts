import { setTimeout as wait } from 'node:timers/promises';

import { transaction } from '@main/db';
import { steadyNow } from '@main/utils/clock';
import { textFor } from '@main/utils/errors';
import { extractJson } from '@main/utils/json-parser';
import type { ChatLine } from '@shared/channels/ai';
import type { ConversationStatus } from '@shared/types/values';
import { parseAddresses } from '@shared/utils/addresses';
import { isRecord } from '@shared/utils/json';

import { destinationOf, isSamePlace } from '../customers/addresses';
import { loggerService } from '../logger.service';
import { orderService } from '../order.service';
import { type Chat, findChat, handOver, say, statusOf } from '../whatsapp/chats';
import { AiLogger } from './ai-logger';
import { type AiCompletion, aiMetricsService } from './ai-metrics.service';
import { type AiContext, buildContext, findActiveOrder } from './context-builder';
import { AiError, type AiQuestion, GeminiProvider } from './gemini-provider';
import {
  alreadyTaken,
  cancelOrder,
  draftOf,
  type Outcome,
  placeOrder,
  rememberCustomer,
  tooLate,
} from './order-taking';
import { buildContextData, draftSoFar } from './prompt-builder';
import { type AiReply, readReply, understand } from './reply';
import { openSession, writeSession } from './session';

const MOST_ATTEMPTS = 10;
const PAUSE_MS = 2000;
/** Whoever has waited this long needs a person, not another try. */
const PATIENCE_MS = 90_000;
const LONGEST_PAUSE_MS = 15_000;

const TOO_BUSY =
  'Desculpe, estou recebendo muitas mensagens no momento. Para não te deixar esperando, vou te transferir para um atendente humano agora mesmo! 👋';
const TROUBLE =
  'Desculpe, tive um problema técnico. Vou te passar para um atendente humano para continuarmos seu atendimento! 👋';

/** The attendant: it answers customers, and takes, changes and cancels their orders. */
export class AiService {
  /** A new one for each question. */
  getProvider(): GeminiProvider {
    return new GeminiProvider();
  }

  /**
   * Answers what a customer has written, which is stored already under the given ids. Answers whether that is settled:
   * if not, a person has it in hand. Never fails.
   */
  async processMessage(conversationId: number, text: string, messageIds: number[] = []): Promise<boolean> {
    try {
      const chat = findChat(conversationId);
      if (!chat || chat.provider === 'ifood' || chat.customer.blocked) return true;
      const session = openSession(conversationId);
      const context = buildContext(conversationId, messageIds);
      context.sessionState = { ...session.state, orderData: draftOf(session, context.activeOrder) };

      const completion = await this.ask({ context, text, conversationId, sessionId: session.id });
      const answer = completion && act(chat.id, readReply(completion.text), context);
      if (!answer) return findChat(conversationId)?.customer.blocked === true;
      // A person who takes over while WhatsApp is away has the last word.
      await say(chat, answer.text, () => statusOf(conversationId) === answer.status, messageIds);
      return true;
    } catch (error) {
      await this.giveUp(conversationId, error);
      return false;
    }
  }

  /** The test chat: nothing is kept, sent or changed. What goes wrong is told in the chat. */
  async simulate({ message = '', history = [] }: { message?: string; history?: ChatLine[] } = {}) {
    loggerService.info('AI', 'Simulação iniciada', { message });
    try {
      const contextData = buildContextData(buildContext());
      const { text } = await this.getProvider().complete({ contextData, history, userMessage: message });
      return { content: messageIn(text) ?? text };
    } catch (error) {
      loggerService.error('AI', 'Erro no Simulador', error);
      return { content: `🤖 [SIMULADOR] Erro técnico: ${textFor(error)}` };
    }
  }

  /** Undefined when a person has taken over: nobody waits for the answer any more. */
  private async ask(asked: {
    context: AiContext;
    text: string;
    conversationId: number;
    sessionId: number;
  }): Promise<AiCompletion | undefined> {
    const { context, text: userMessage, conversationId, sessionId } = asked;
    const question: AiQuestion = { contextData: buildContextData(context), history: context.history, userMessage };
    const until = steadyNow() + PATIENCE_MS;
    for (let attempt = 1; statusOf(conversationId) === 'bot'; attempt++) {
      try {
        const completion = await this.getProvider().complete(question);
        // Deleted meanwhile: nothing of theirs goes into a log.
        if (!findChat(conversationId)) return undefined;
        aiMetricsService.recordUsage(completion, sessionId);
        AiLogger.logInteraction({
          systemPrompt: JSON.stringify(question.contextData),
          userMessage,
          history: question.history,
          responseRaw: completion.text,
          usage: completion.usage,
          model: completion.model ?? 'proxy',
        });
        return completion;
      } catch (error) {
        const isWorthwhile = attempt < MOST_ATTEMPTS && steadyNow() < until;
        if (!isWorthwhile || !(error instanceof AiError && error.mayPass)) throw error;
        await wait(Math.min(attempt * PAUSE_MS, LONGEST_PAUSE_MS));
      }
    }
    return undefined;
  }

  private async giveUp(conversationId: number, error: unknown): Promise<void> {
    loggerService.error('AI', `Erro ao processar mensagem da conversa ${conversationId}`, error);
    try {
      const chat = findChat(conversationId);
      if (chat?.status !== 'bot') return;
      handOver(chat, 'failed', `O atendente virtual não conseguiu responder: ${textFor(error)}`);
      const isQuota = error instanceof AiError && error.status === 429;
      await say(chat, isQuota ? TOO_BUSY : TROUBLE, () => statusOf(conversationId) === 'transferred');
    } catch (failure) {
      loggerService.error('AI', 'Erro ao passar a conversa a uma pessoa', failure);
    }
  }
}

interface Answer {
  text: string;
  /** Whose turn it is then. */
  status: ConversationStatus;
}

/**
 * All that comes of a reply is kept together, or nothing. The model took its time: what may have changed meanwhile is
 * read again. Undefined when the conversation isn't the attendant's any more.
 */
function act(conversationId: number, reply: AiReply, context: AiContext): Answer | undefined {
  return transaction(() => {
    const chat = findChat(conversationId);
    if (chat?.status !== 'bot' || chat.customer.blocked) return undefined;
    const session = openSession(chat.id);
    const before = draftOf(session, findActiveOrder(chat.customerId));
    const address = destinationOf(before.address, parseAddresses(chat.customer.addresses));
    const draft = understand(reply, { ...before, address }, context.restaurant);
    // The model repeats what it was told, also what staff have corrected since.
    const told = draftSoFar(context).address;
    if (isSamePlace(draft.address, told) && !isSamePlace(address, told)) draft.address = address;
    const name = reply.orderData?.customerName;
    rememberCustomer(chat.customer, name === context.customer?.name ? undefined : name, draft.address);

    const { text = reply.message, draft: kept }: Outcome = carryOut(chat, reply, draft, context);
    if (kept) writeSession(chat.id, { cart: kept.items, state: { orderData: kept, greeted: session.state.greeted } });
    if (reply.action === 'TRANSFER_TO_HUMAN') handOver(chat, 'asked', reply.actionData?.reason);
    return { text, status: statusOf(chat.id)! };
  });
}

function carryOut(
  chat: Chat,
  reply: AiReply,
  draft: ReturnType<typeof understand>,
  { activeOrder: asked, requestId }: AiContext,
): Outcome {
  const taken = orderService.findRequest(requestId);
  // The program ended, or WhatsApp refused the answer, before the customer heard of it.
  if (taken && !asked?.isEditable) return { text: tooLate(taken.id, 'alterado') };
  const current = findActiveOrder(chat.customerId);
  // Somebody at the counter beside the chat was quicker: the same dishes aren't sold twice.
  if (current?.conversationId === chat.id && current.id !== asked?.id) return { text: alreadyTaken(current.id) };
  if (reply.action === 'PLACE_ORDER') return placeOrder(chat, draft, asked, requestId);
  if (reply.action === 'CANCEL_ORDER') return cancelOrder(chat, reply, draft, asked);
  return { draft };
}

function messageIn(text: string): string | undefined {
  try {
    const reply = extractJson(text);
    return isRecord(reply) && typeof reply.message === 'string' && reply.message ? reply.message : undefined;
  } catch {
    return undefined; // the model answered in plain words
  }
}

export const aiService = new AiService();
