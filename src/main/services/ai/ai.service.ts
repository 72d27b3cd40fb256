import { setTimeout as wait } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';

import { transaction } from '@main/db';
import { isAmong } from '@main/db/conditions';
import { steadyNow } from '@main/utils/clock';
import { Refusal, textFor } from '@main/utils/errors';
import { extractJson } from '@main/utils/json-parser';
import type { ChatLine } from '@shared/channels/ai';
import { messages } from '@shared/db/schema';
import type { ConversationStatus } from '@shared/types/values';
import { isRecord } from '@shared/utils/json';

import { loggerService } from '../logger.service';
import { orderService } from '../order.service';
import { say, untilStaffHaveSent } from '../whatsapp/answers';
import { type Chat, findChat, statusOf } from '../whatsapp/chats';
import { handOver, markAnswered, mayAttendantAnswer } from '../whatsapp/who-answers';
import { AiLogger } from './ai-logger';
import { type AiCompletion, aiMetricsService } from './ai-metrics.service';
import { type AiContext, buildContext, findActiveOrder } from './context-builder';
import { AiError, type AiQuestion, GeminiProvider } from './gemini-provider';
import { cancelOrder, draftOf, type Outcome, placeOrChangeOrder, rememberCustomer, tooLate } from './order-taking';
import { buildContextData, draftSoFar } from './prompt-builder';
import { type AiReply, beginsOrder, readReply, understand } from './reply';
import { openSession, writeSession } from './session';

const MOST_ATTEMPTS = 10;
const PAUSE_MS = 2000;
const MOST_QUESTIONS_PER_MESSAGE = 3;
/** If requests to the AI model fail for this long, staff are called. */
const RETRIED_FOR_MS = 90_000;
const LONGEST_PAUSE_MS = 15_000;

const TOO_BUSY =
  'Desculpe, estou recebendo muitas mensagens no momento. Para não te deixar esperando, vou te transferir para um atendente humano agora mesmo! 👋';
const TROUBLE =
  'Desculpe, tive um problema técnico. Vou te passar para um atendente humano para continuarmos seu atendimento! 👋';

/** The AI attendant answers customers on WhatsApp, and takes, changes and cancels their orders. */
export class AiService {
  getProvider(): GeminiProvider {
    return new GeminiProvider();
  }

  /** Lets the AI model answer a customer's messages. Nothing is sent if staff answer or take over the chat first. */
  async processMessage(conversationId: number, text: string, messageIds: number[]): Promise<void> {
    const isWanted = (status?: ConversationStatus) => mayAttendantAnswer(conversationId, messageIds, status);
    const settle = () => markAnswered(conversationId, isAmong(messages.id, messageIds));
    try {
      for (let question = 1; isWanted(); question++) {
        const chat = findChat(conversationId)!;
        if (chat.provider === 'ifood' || chat.customer.blocked) return settle();
        if (question > MOST_QUESTIONS_PER_MESSAGE)
          throw new Refusal('O pedido mudou várias vezes enquanto ele pensava.');

        const told = situationOf(chat);
        const context = { ...buildContext(conversationId, messageIds), ...told };
        const completion = await this.ask({ context, text, conversationId, isWanted });
        if (!completion) return;
        const reply = readReply(completion.text);
        await untilStaffHaveSent(conversationId);
        const answer = transaction(() => {
          const current = isWanted() && findChat(conversationId);
          return current && isDeepStrictEqual(situationOf(current), told) && applyReply(current, reply, context);
        });
        if (!answer) continue;
        if (!answer.text) return settle();
        // The answer may have to wait until WhatsApp is connected again. It is dropped if staff answer before that.
        return await say(chat, answer.text, () => isWanted(answer.status), messageIds);
      }
    } catch (error) {
      loggerService.error('AI', `Erro ao processar mensagem da conversa ${conversationId}`, error);
      if (!isWanted()) return;
      const chat = findChat(conversationId)!;
      handOver(chat, 'failed', `O atendente virtual não conseguiu responder: ${textFor(error)}`);
      const isQuota = error instanceof AiError && error.status === 429;
      await say(chat, isQuota ? TOO_BUSY : TROUBLE, () => isWanted('transferred'));
    }
  }

  /** For the simulator, where staff try out the AI attendant. Nothing is stored or sent to a customer. */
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

  /**
   * Asks the AI model, with retries. Resolves to undefined if `isWanted` turns false, for example because staff answer.
   */
  private async ask(asked: {
    context: AiContext;
    text: string;
    conversationId: number;
    isWanted: () => boolean;
  }): Promise<AiCompletion | undefined> {
    const { context, text: userMessage, conversationId, isWanted } = asked;
    const question: AiQuestion = { contextData: buildContextData(context), history: context.history, userMessage };
    const until = steadyNow() + RETRIED_FOR_MS;
    for (let attempt = 1; isWanted(); attempt++) {
      try {
        const completion = await this.getProvider().complete(question);
        // If the customer's data were deleted while the AI model was thinking, nothing of this chat may get into a log.
        if (!findChat(conversationId)) return undefined;
        aiMetricsService.recordUsage(completion, openSession(conversationId).id);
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
        if (!isWorthwhile || !(error instanceof AiError && error.isTemporary)) throw error;
        await wait(Math.min(attempt * PAUSE_MS, LONGEST_PAUSE_MS));
      }
    }
    return undefined;
  }
}

interface Answer {
  text: string;
  /** The status of the chat after the reply: 'transferred' if the AI attendant has handed it over to staff. */
  status: ConversationStatus;
}

/**
 * The data of a chat that the AI model's answer depends on. If they change while the model thinks, it is asked again.
 */
function situationOf({ id, status, customer }: Chat) {
  const session = openSession(id);
  const activeOrder = findActiveOrder(customer.id);
  return {
    status,
    customer,
    activeOrder,
    sessionState: { ...session.state, orderData: draftOf(session, activeOrder) },
  };
}

/**
 * Carries out the AI attendant's reply: stores the customer's data, the cart and any order. Call it in a transaction,
 * so that they are saved together.
 */
function applyReply(chat: Chat, reply: AiReply, context: AiContext): Answer {
  const told = draftSoFar(context);
  const draft = understand(reply, told, context.restaurant);
  rememberCustomer(chat.customer, reply.orderData?.customerName, draft.address);

  const { text = reply.message, draft: kept }: Outcome = carryOut(chat, reply, draft, context);
  const { greeted, orderData } = context.sessionState;
  const isBegun = orderData?.isBegun || beginsOrder(reply, told);
  if (kept) writeSession(chat.id, { cart: kept.items, state: { orderData: { ...kept, isBegun }, greeted } });
  if (reply.action === 'TRANSFER_TO_HUMAN') handOver(chat, 'asked', reply.actionData?.reason);
  return { text, status: statusOf(chat.id)! };
}

function carryOut(chat: Chat, reply: AiReply, draft: ReturnType<typeof understand>, context: AiContext): Outcome {
  const { activeOrder, requestId } = context;
  const placedBefore = orderService.findRequest(requestId);
  if (placedBefore && !activeOrder?.isEditable) return { text: tooLate(placedBefore.id, 'alterado') };
  if (reply.action === 'PLACE_ORDER') {
    return placeOrChangeOrder(chat, draft, draftSoFar(context).items, activeOrder, requestId);
  }
  if (reply.action === 'CANCEL_ORDER') return cancelOrder(reply, draft, activeOrder);
  return { draft };
}

function messageIn(text: string): string | undefined {
  try {
    const reply = extractJson(text);
    return isRecord(reply) && typeof reply.message === 'string' && reply.message ? reply.message : undefined;
  } catch {
    return undefined; // the model has answered with plain text instead of JSON
  }
}

export const aiService = new AiService();
