/*
 * Serves the chat screens of the staff: it lists chats, sends what staff write, decides who
 * answers next and clears old messages. An outgoing message is checked against its schema,
 * `openChat` turns its id into a chat or refuses, and the sending then runs inside
 * `answerAsStaff`, with the message stored after it has gone out. `start` finds or registers the
 * customer through the customer service and picks or creates the chat in one transaction. The list
 * is built by `readEntries`, which sorts by the id of the last message, so code that brings a chat
 * to the top must set `lastMessageId`.
 */
import { db, transaction } from '@main/db';
import { mentions, phoneMentions } from '@main/db/conditions';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { Channels } from '@shared/channels';
import type {
  ConversationEntry,
  ConversationFilter,
  ConversationQuery,
  HistoryToDelete,
  Message,
} from '@shared/channels/conversations';
import { aiSessions, conversations, customers, messages } from '@shared/db/schema';
import { recordId, text, wholeNumber } from '@shared/schemas/fields';
import { searchedPhone } from '@shared/utils/search';
import { and, desc, eq, gt, inArray, max, or, type SQL, sql, sum } from 'drizzle-orm';
import { z } from 'zod';

import { resetSession } from './ai/session';
import { backupService } from './backup.service';
import { customerService } from './customer.service';
import { loggerService } from './logger.service';
import { answerAsStaff } from './whatsapp/answers';
import { attend } from './whatsapp/attendance';
import {
  addressOf,
  type Chat,
  findChat,
  keepSent,
  messageColumns,
  reopen,
  setStatus,
  statusOf,
} from './whatsapp/chats';
import { deleteMessagesAndEmptyChats } from './whatsapp/history';
import { messageTypeOf } from './whatsapp/media';
import { sendFile, sendTextUnlessJustSent } from './whatsapp/sending';
import { concernsStaff, markAnswered, markReadByStaff, returnToAttendant } from './whatsapp/who-answers';

type Request<Channel extends keyof Channels> = Parameters<Channels[Channel]>[0];

const SHOWN = 50;
const NO_BACKUP = 'Falha ao criar backup automático de segurança. A limpeza foi cancelada.';
/**
 * Has no entry for 'all', because `clear` passes no time limit in that case. A month counts as 30
 * days whatever its real length.
 */
const DAYS_KEPT: Record<Exclude<HistoryToDelete, 'all'>, number> = { '7days': 7, '1month': 30 };

/**
 * Without a limit the list contains every chat that fits. A limit of 0 is refused.
 */
const conversationQuery = z.object({
  search: text('Busca').default(''),
  filter: z.enum(['all', 'bot', 'human', 'unread', 'resolved']).default('all'),
  limit: wholeNumber('Limite').min(1).optional(),
  openId: recordId.nullish(),
});
const textToSend = z.object({
  conversationId: recordId,
  content: text('Mensagem').regex(/\S/, 'Escreva uma mensagem'),
});
const fileToSend = z.object({
  conversationId: recordId,
  base64: text('Arquivo').min(1, 'O arquivo está vazio'),
  fileName: text('Nome do arquivo'),
  mimetype: text('Tipo do arquivo'),
  caption: text('Legenda').nullish(),
});
const contact = z.object({ phone: text('Telefone').regex(/\d/, 'Telefone inválido'), name: text('Nome').nullish() });

class ConversationService {
  list(request: ConversationQuery = {}): ConversationEntry[] {
    const { search, filter, limit, openId } = readInput(conversationQuery, request);
    // A search of nothing but spaces counts as no search. Drizzle's `and` leaves out undefined
    // conditions, so the filter 'all' without a search reads all chats.
    const entries = readEntries(and(FILTERS[filter], search.trim() ? isFoundBy(search) : undefined), limit);
    // The chat that is open on the screen must stay in the list even if the filter, the search or
    // the limit excludes it. It is appended at the end, so a limit of 20 can give 21 entries. An
    // `openId` that no chat has adds nothing.
    const isMissing = openId && !entries.some(({ id }) => id === openId);
    return isMissing ? [...entries, ...readEntries(eq(conversations.id, openId), 1)] : entries;
  }

  countUnread(): number {
    const unread = db
      .select({ count: sum(conversations.unreadCount) })
      .from(conversations)
      .where(concernsStaff())
      .get();
    // Drizzle returns a sum as a string, and SQL gives null if no row matches. Both end up as a
    // number here, null as 0.
    return Number(unread?.count ?? 0);
  }

  get(id: number): ReturnType<Channels['conversations:get']> {
    // The left join also finds a chat that has no customer; its `customer` is then null. The whole
    // result is null only if the chat doesn't exist.
    const found = db
      .select()
      .from(conversations)
      .leftJoin(customers, eq(customers.id, conversations.customerId))
      .where(eq(conversations.id, id))
      .get();
    return found ? { ...found.conversations, customer: found.customers } : null;
  }

  getMessages({ conversationId }: Request<'conversations:getMessages'>): Message[] {
    // Takes the newest messages first and then turns them round for reading. If a chat has the
    // messages 1 to 120, the query reads 120 down to 71 and the caller gets 71 up to 120. Sorting
    // upwards in the query would return the oldest 50 instead.
    return db
      .select(messageColumns)
      .from(messages)
      .where(eq(messages.conversationId, conversationId))
      .orderBy(desc(messages.id)) // not by `sentAt`: the computer's clock may have been set back in between
      .limit(SHOWN)
      .all()
      .toReversed();
  }

  async sendMessage(request: Request<'conversations:sendMessage'>): Promise<void> {
    const { conversationId, content } = readInput(textToSend, request);
    // Comes before `answerAsStaff`, so that a refused chat is neither treated as answered by staff
    // nor sent anything.
    const chat = openChat(conversationId);
    await answerAsStaff(chat, async () => {
      // The message is stored only after a sending that returned true. If the sending throws, the
      // chat doesn't show a message that never went out.
      if (await sendTextUnlessJustSent(addressOf(chat), content)) keepSent(chat.id, { content, sentBy: 'human' });
    });
  }

  async sendMedia(request: Request<'conversations:sendMedia'>): Promise<void> {
    const { conversationId, base64, fileName, mimetype, caption } = readInput(fileToSend, request);
    const chat = openChat(conversationId);
    const type = messageTypeOf(mimetype);
    const bytes = Buffer.from(base64, 'base64');
    await answerAsStaff(chat, async () => {
      const mediaPath = await sendFile(addressOf(chat), { bytes, name: fileName, mimetype, caption: caption ?? '' });
      // An empty caption also falls through to the label, hence `||` and not `??`. A file
      // "menu.pdf" without a caption, whose type has no label, is stored as "📎 menu.pdf".
      const content = caption || SENT_LABELS[type] || `📎 ${fileName}`;
      keepSent(chat.id, { content, type, mediaPath, sentBy: 'human' });
    });
  }

  /** Returns the customer's open chat, or else reopens their latest one, or else starts a new one. */
  start(request: Request<'conversations:start'>): { id: number } {
    const { phone, name } = readInput(contact, request);
    // One transaction, so a failure halfway doesn't leave a new customer without a chat.
    return transaction(() => {
      const digits = phone.replace(/\D/g, '');
      // Only a number written with a plus and a country code other than 55 keeps its plus. "+1 555
      // 0100" becomes "+15550100", but "+55 11 98000-0119" becomes "5511980000119".
      const isForeign = /^\s*\+(?!55)/.test(phone);
      // The search comes first because `register` would overwrite the name and notes of a customer
      // who is already known.
      const customer =
        customerService.findByPhone(digits) ??
        customerService.register({
          phone: isForeign ? `+${digits}` : digits,
          name: name ?? '',
          notes: 'Cliente iniciado manualmente via chat',
        });
      const { id, status } = conversations;
      // The comparison in the sorting yields 0 for an open chat and 1 for a resolved one, so open
      // chats come first and the latest of them wins. With chat 5 active and chat 9 resolved, 5 is
      // returned; with both resolved, 9 is reopened.
      const known = db
        .select({ id, status })
        .from(conversations)
        .where(and(eq(conversations.customerId, customer.id), eq(conversations.provider, 'whatsapp')))
        .orderBy(sql`${conversations.status} = 'resolved'`, desc(conversations.id))
        .get();
      if (known && known.status !== 'resolved') return { id: known.id };
      const begun = known ?? db.insert(conversations).values({ customerId: customer.id }).returning({ id }).get();
      // The highest message id of all chats, not of this one. It lifts the chat to the top region
      // of the list although nothing has been written in it yet. It is null while there are no
      // messages at all.
      const lastMessageId = db
        .select({ id: max(messages.id) })
        .from(messages)
        .get()?.id;
      const lastMessageAt = new Date().toISOString();
      db.update(conversations).set({ lastMessageAt, lastMessageId }).where(eq(id, begun.id)).run();
      reopen(begun.id);
      return { id: begun.id };
    });
  }

  markAsRead(id: number): void {
    db.update(conversations).set({ unreadCount: 0 }).where(eq(conversations.id, id)).run();
    markReadByStaff(id);
  }

  transferToHuman(id: number): void {
    setStatus(id, 'active');
  }

  returnToBot(id: number): void {
    returnToAttendant(id);
    // Set before `attend` runs, so that a session left idle while staff were answering has a
    // current activity time by then. A chat without a session changes no row.
    db.update(aiSessions)
      .set({ lastActivityAt: new Date().toISOString() })
      .where(eq(aiSessions.conversationId, id))
      .run();
    attend(id);
  }

  resolve(id: number): void {
    setStatus(id, 'resolved');
    markAnswered(id);
  }

  /** Called after staff have ordered the dishes in the chat's cart. Empties the cart and marks the chat as answered. */
  clearSession(id: number): void {
    resetSession(id);
    markAnswered(id);
    // `transferred` means that staff were called to the chat. They have now ordered for the customer, so the chat no
    // longer waits for them.
    if (statusOf(id) === 'transferred') setStatus(id, 'active');
  }

  async clear({ period }: Request<'conversations:clear'>): Promise<{ deletedCount: number }> {
    try {
      // Must finish before anything is deleted. If it fails, the refusal thrown below ends the
      // method and all messages stay.
      await backupService.createBackup();
      loggerService.info('Conversations', '[ConversasClear] Backup automático pré-limpeza realizado com sucesso.');
    } catch (error) {
      loggerService.error('Conversations', '[ConversasClear] Falha no backup automático pré-limpeza:', error);
      throw new Refusal(NO_BACKUP, { cause: error });
    }
    return { deletedCount: await deleteMessagesAndEmptyChats(period === 'all' ? undefined : limitOf(period)) };
  }
}

/**
 * 'human' covers both chats that staff are answering and chats that wait for them. 'unread' looks
 * only at the counter, so its chats can have any status.
 */
const FILTERS: Record<ConversationFilter, SQL | undefined> = {
  all: undefined,
  bot: eq(conversations.status, 'bot'),
  human: inArray(conversations.status, ['active', 'transferred']),
  unread: gt(conversations.unreadCount, 0),
  resolved: eq(conversations.status, 'resolved'),
};

/** Customers without a name are shown as "Cliente" on the screens, so they can be searched by that word. */
const shownName = sql`coalesce(nullif(${customers.name}, ''), 'Cliente')`;

function isFoundBy(search: string): SQL | undefined {
  const digits = searchedPhone(search);
  return or(mentions(shownName, search), digits ? phoneMentions(customers.phone, digits) : undefined);
}

/**
 * SQLite reads a limit of -1 as no limit. It also treats null as the smallest value, so chats
 * without a last message come at the end.
 */
const readEntries = (condition: SQL | undefined, limit = -1): ConversationEntry[] =>
  db
    .select({
      id: conversations.id,
      customerId: conversations.customerId,
      status: conversations.status,
      unreadCount: conversations.unreadCount,
      lastMessageAt: conversations.lastMessageAt,
      provider: conversations.provider,
      externalId: conversations.externalId,
      customerName: customers.name,
      customerPhone: customers.phone,
    })
    .from(conversations)
    .leftJoin(customers, eq(customers.id, conversations.customerId))
    .where(condition)
    .orderBy(desc(conversations.lastMessageId), desc(conversations.id))
    .limit(limit)
    .all();

const SENT_LABELS: Partial<Record<Message['type'], string>> = {
  image: '🖼 Imagem enviada',
  audio: '🎵 Áudio enviado',
};

function openChat(conversationId: number): Chat {
  const chat = findChat(conversationId);
  if (!chat) throw new Refusal('Conversation not found');
  if (chat.provider === 'ifood') throw new Refusal('Chat iFood temporariamente indisponível nesta versão.');
  return chat;
}

function limitOf(period: Exclude<HistoryToDelete, 'all'>): string {
  // A period that isn't in the table counts as a month. For '7days', a call on 31 March at 12:00
  // UTC gives 24 March at 12:00 UTC.
  const days = DAYS_KEPT[period] ?? DAYS_KEPT['1month'];
  return new Date(Date.now() - days * 24 * 60 * 60_000).toISOString();
}

export const conversationService = new ConversationService();
