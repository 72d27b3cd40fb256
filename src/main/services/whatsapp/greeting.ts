/*
 * Sends the opening texts of a chat: a greeting, the photos of the menu if there are any, and the
 * link for orders. It can be run again after an interruption, because it compares what it is about
 * to send with the answers stored since the customer's message. The chat is marked as greeted at
 * the very end.
 */
import { APP_CONFIG } from '@main/config/app.config';
import { db } from '@main/db';
import { readSetting } from '@main/db/settings';
import { messages } from '@shared/db/schema';
import { and, eq } from 'drizzle-orm';

import { DEFAULT_BOT_NAME } from '../ai/context-builder';
import { markGreeted } from '../ai/session';
import { cloudAccountService } from '../cloud-account.service';
import { isUnnamed } from '../customers/chats';
import { restaurantService } from '../restaurant.service';
import { say } from './answers';
import type { Chat } from './chats';
import { MENU_FOLLOWS, sendMenuPhotos } from './menu-photos';

/**
 * Stored as the content of the photos' message, and so also the mark by which a second run sees
 * that they were sent.
 */
const MENU_PHOTO = '🖼 Cardápio';

/** `answeredId` is the customer's message that the greeting answers. */
export async function sendGreetingAndMenu(chat: Chat, answeredId: number): Promise<void> {
  const { customer, createdAt } = chat;
  const answers = db
    .select({ id: messages.id, content: messages.content })
    .from(messages)
    .where(and(eq(messages.conversationId, chat.id), eq(messages.direction, 'out')))
    .all();
  const sentTexts = answers.filter(({ id }) => id > answeredId).map(({ content }) => content);
  const wasStoredBeforeChat = customer.createdAt !== createdAt;
  // Only answers older than the customer's message count. Otherwise a greeting that was
  // interrupted would make a new customer look known, and the second run would send a different
  // greeting.
  const wasAnsweredBefore = answers.some(({ id }) => id < answeredId);
  const isKnown = wasStoredBeforeChat || wasAnsweredBefore;
  // ZarnFood may have been closed in the middle of this greeting. After the restart, only the missing texts are sent.
  const sayOnce = async (text: string) => {
    // Compares whole texts, so a text must come out the same in both runs to be recognised.
    if (!sentTexts.includes(text)) await say(chat, text);
  };
  const called = isUnnamed(customer) ? '' : ` ${customer.name}`;
  await sayOnce(isKnown ? `Olá${called}! 👋 Que bom falar com você novamente!` : firstGreeting());
  if (readSetting('ai_menu_images').length > 0 && !sentTexts.includes(MENU_PHOTO)) {
    await sayOnce(MENU_FOLLOWS);
    await sendMenuPhotos(chat, { content: MENU_PHOTO, sentBy: 'bot' });
  }
  await sayOnce(linkText());
  // Last, so that an interruption before this point leaves the chat ungreeted.
  markGreeted(chat.id);
}

function firstGreeting(): string {
  const botName = readSetting('ai_bot_name') || DEFAULT_BOT_NAME;
  const restaurant = restaurantService.get()?.name || 'ZarnFood';
  return [
    `Olá! 👋 Me chamo ${botName} e sou o assistente virtual do ${restaurant}, desenvolvido com Inteligência Artificial.`,
    `Para te atender melhor, seus dados serão tratados conforme nossa Política de Privacidade: ${APP_CONFIG.CARDAPIO_URL}/privacidade.`,
    'Para excluir seus dados a qualquer momento, basta enviar a mensagem EXCLUIR MEUS DADOS.',
  ].join('\n');
}

const linkText = (): string =>
  [
    'Se preferir você pode pedir diretamente pelo link:',
    getCardapioUrl(),
    'Caso queira prosseguir por aqui, é só enviar uma mensagem com os produtos desejados!',
    'Qualquer dúvida é só perguntar.',
  ].join(' \n\n ');

/**
 * `||` lets an empty setting fall through to the next source, which `??` would not.
 */
export const getCardapioUrl = (): string =>
  readSetting('cardapio_url') || cloudAccountService.getMenuAddress().address || APP_CONFIG.CARDAPIO_URL;
