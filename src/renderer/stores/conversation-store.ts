import { isDesktop } from '@renderer/lib/desktop';
import { errorText } from '@renderer/lib/errors';
import { newId } from '@renderer/lib/request-ids';
import { toast } from '@renderer/ui/toast';
import type { AiSession } from '@shared/channels/ai';
import type { ConversationEntry, ConversationFilter, HistoryToDelete, Message } from '@shared/channels/conversations';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Outcome } from '@shared/types/outcome';
import { create } from 'zustand';

import { ask, tryAndLog } from './ask';

const POLL_INTERVAL = 5000;
const PAGE_SIZE = 100;
/**
 * How many milliseconds to wait after a new message before loading the cart, because the AI attendant may still be
 * storing it.
 */
const SESSION_DELAY = 100;
const EMPTY_SESSION: AiSession = { cart: [], state: {} };

/** A message that staff have written and that isn't sent yet, or couldn't be sent. */
export interface OutgoingMessage {
  id: string;
  conversationId: number;
  /** The text, or the caption of `file`. */
  content: string;
  file?: File;
  /** Why sending failed. The message then stays in the chat until staff send it again or remove it. */
  failure?: string;
}

interface ConversationState {
  /** The newest chats that match the search and the filter, and always the open chat. */
  conversations: ConversationEntry[];
  search: string;
  filter: ConversationFilter;
  /** True if there are older chats that aren't in `conversations` yet. `showOlder` loads them. */
  hasOlder: boolean;
  selectedConversationId: number | null;
  /** The messages of the selected chat, oldest first. */
  messages: Message[];
  /**
   * The id of the first message that was unread when the chat was opened. Null if there was none, or after staff have
   * answered.
   */
  unreadSince: number | null;
  /** The unsent messages of all chats, oldest first. */
  outgoing: OutgoingMessage[];
  loading: boolean;
  /** The number of unread messages. Chats that the AI attendant handles alone aren't counted. */
  totalUnread: number;
  activeSession: AiSession | null;
  /** The panel beside the messages: 'pos' shows the customer's order, 'info' the customer's data. */
  sidebarMode: 'pos' | 'info';

  fetchConversations: () => Promise<void>;
  find: (wanted: { search?: string; filter?: ConversationFilter }) => void;
  showOlder: () => void;
  selectConversation: (id: number) => Promise<void>;
  closeConversation: () => void;
  /**
   * `sendMessage` and `sendMedia` send a message to the selected chat. They return at once: until the message is sent,
   * it is in `outgoing`.
   */
  sendMessage: (content: string) => void;
  sendMedia: (file: File, caption: string) => void;
  sendAgain: (message: OutgoingMessage) => void;
  discard: (message: OutgoingMessage) => void;
  /** Shows a message that the back end has already stored. It sends nothing: use `sendMessage` for that. */
  addMessage: (message: Message) => void;
  updateMessage: (changed: Pick<Message, 'id' | 'type' | 'content'>) => void;
  updateConversation: (id: number, changes: Partial<ConversationEntry>) => void;
  markAsRead: (id: number) => Promise<void>;
  /** `transferToHuman`, `returnToBot`, `resolve` and `startConversation` throw an error with a message for the user. */
  transferToHuman: (id: number) => Promise<void>;
  returnToBot: (id: number) => Promise<void>;
  resolve: (id: number) => Promise<void>;
  startConversation: (phone: string, name: string) => Promise<void>;
  fetchSession: (id: number) => Promise<boolean>;
  /**
   * Replaces a chat's cart, or `state` (what the AI attendant knows about the order), or both. The screen shows it
   * before it is stored.
   */
  updateSession: (id: number, cart?: AiSession['cart'], state?: AiSession['state']) => Promise<boolean>;
  clearSession: (id: number) => Promise<boolean>;
  clearConversations: (period: HistoryToDelete) => Promise<Outcome<{ deletedCount: number }>>;
  setSidebarMode: (mode: ConversationState['sidebarMode']) => void;
  /** Reads the chats every few seconds. Needed in browsers, which get no events from the back end. */
  startPolling: () => void;
  stopPolling: () => void;
}

let pollTimer: ReturnType<typeof setInterval> | undefined;

export const useConversationStore = create<ConversationState>()((set, get) => {
  /** The ids of the messages that `addMessage` has handled. It ignores a second call with the same message. */
  const seen = new Set<number>();
  /**
   * Counts changes to AI sessions, which contain the carts. If the number rises while a session is loading, the loaded
   * session is outdated.
   */
  let sessionChanges = 0;
  /**
   * For each chat, a promise that resolves when its last message was sent or has failed. The next message waits for it.
   */
  const sendings = new Map<number, Promise<void>>();

  let limit = PAGE_SIZE;

  const entryOf = (id: number) => get().conversations.find((each) => each.id === id);
  /** Check this after each request, because staff may have opened another chat meanwhile. */
  const isSelected = (id: number) => get().selectedConversationId === id;

  const readList = shareReads(async () => {
    const { search, filter, selectedConversationId: openId } = get();
    const wanted = limit;
    const [conversations, totalUnread] = await Promise.all([
      ask(IpcChannel.CONVERSATIONS_LIST, { search, filter, limit: wanted, openId }),
      ask(IpcChannel.CONVERSATIONS_COUNT_UNREAD),
    ]);
    const hasOlder = conversations.length >= wanted;
    set({ conversations: keepSame(get().conversations, conversations), hasOlder, totalUnread });
  });

  async function readMessages(conversationId: number): Promise<Message[]> {
    const messages = await ask(IpcChannel.CONVERSATIONS_GET_MESSAGES, { conversationId });
    if (isSelected(conversationId)) set({ messages: keepSame(get().messages, messages) });
    return messages;
  }

  async function setStatus(channel: StatusChannel, id: number, status: ConversationEntry['status']) {
    await ask(channel, id);
    get().updateConversation(id, { status });
    await get().fetchConversations();
  }

  async function poll(): Promise<void> {
    await get().fetchConversations();
    const id = get().selectedConversationId;
    if (id === null) return;
    // A failed read is ignored, because the next one follows in a few seconds.
    await readMessages(id).catch(() => {});
    await get().fetchSession(id);
    if (isSelected(id) && entryOf(id)?.unreadCount) await get().markAsRead(id);
  }

  /** Sends a message after the earlier ones of its chat, so that the customer gets them in the right order. */
  function send(message: OutgoingMessage): void {
    const { conversationId } = message;
    const earlier = sendings.get(conversationId) ?? Promise.resolve();
    const others = () => get().outgoing.filter(({ id }) => id !== message.id);
    set({ outgoing: [...others(), message] });
    const sending = earlier.then(async () => {
      try {
        await transmit(message);
        // Only the desktop program is told about stored messages. In a browser, load the chat's messages again to show
        // the sent one.
        if (!isDesktop() && isSelected(conversationId)) await readMessages(conversationId).catch(() => {});
        set({ outgoing: others() });
      } catch (error) {
        console.error('Failed to send message', error);
        set({ outgoing: [...others(), { ...message, failure: errorText(error) }] });
        tellUnsent(entryOf(conversationId));
      }
    });
    sendings.set(conversationId, sending);
  }

  function write(content: string, file?: File): void {
    const conversationId = get().selectedConversationId;
    if (conversationId === null) return;
    // Remove the line above the unread messages, because staff who answer have read them.
    set({ unreadSince: null });
    send({ id: newId(), conversationId, content, file });
  }

  return {
    conversations: [],
    search: '',
    filter: 'all',
    hasOlder: false,
    selectedConversationId: null,
    messages: [],
    unreadSince: null,
    outgoing: [],
    loading: false,
    totalUnread: 0,
    activeSession: null,
    sidebarMode: 'pos',

    async fetchConversations() {
      set({ loading: true });
      await tryAndLog('Failed to fetch conversations', readList);
      set({ loading: false });
    },

    find(wanted) {
      limit = PAGE_SIZE;
      set(wanted);
      void get().fetchConversations();
    },

    showOlder() {
      limit += PAGE_SIZE;
      void get().fetchConversations();
    },

    async selectConversation(id) {
      if (!isSelected(id)) set({ selectedConversationId: id, messages: [], activeSession: null });
      set({ unreadSince: null, loading: true });
      await tryAndLog('Failed to select conversation', async () => {
        if (!entryOf(id)) await get().fetchConversations();
        if (isSelected(id) && !entryOf(id)) return get().closeConversation();
        const unread = entryOf(id)?.unreadCount ?? 0;
        const received = (await readMessages(id)).filter(({ direction }) => direction === 'in');
        if (isSelected(id) && unread > 0) set({ unreadSince: received.slice(-unread)[0]?.id ?? null });
        await get().fetchSession(id);
        if (isSelected(id)) await get().markAsRead(id);
      });
      if (isSelected(id)) set({ loading: false });
    },

    closeConversation: () => set({ selectedConversationId: null, messages: [], activeSession: null }),

    sendMessage: (content) => write(content),
    sendMedia: (file, caption) => write(caption, file),
    sendAgain: (message) => send({ ...message, failure: undefined }),
    discard: ({ id }) => set(({ outgoing }) => ({ outgoing: outgoing.filter((each) => each.id !== id) })),

    addMessage(message) {
      const { id, conversationId, direction, sentAt } = message;
      if (seen.has(id) || get().messages.some((known) => known.id === id)) return;
      seen.add(id);
      const isOpen = isSelected(conversationId);
      if (isOpen) {
        set(({ messages, outgoing }) => ({
          messages: [...messages, message],
          outgoing: outgoing.filter((each) => !isProbablySameMessage(each, message)),
        }));
        setTimeout(() => void get().fetchSession(conversationId), SESSION_DELAY);
      }
      const isRead = isOpen && document.visibilityState === 'visible';
      const unread = entryOf(conversationId)?.unreadCount ?? 0;
      const unreadCount = isRead ? 0 : unread + (direction === 'in' ? 1 : 0);
      get().updateConversation(conversationId, { lastMessageAt: sentAt, unreadCount });
      // Also mark the message as read in the database, or the next list of chats would show it as unread.
      if (isRead && direction === 'in') void get().markAsRead(conversationId);
    },

    updateMessage: ({ id, type, content }) =>
      set(({ messages }) => ({
        messages: messages.map((each) => (each.id === id ? { ...each, type, content } : each)),
      })),

    updateConversation: (id, changes) =>
      set(({ conversations }) => ({
        conversations: conversations.map((each) => (each.id === id ? { ...each, ...changes } : each)),
      })),

    async markAsRead(id) {
      await tryAndLog('Failed to mark as read', async () => {
        await ask(IpcChannel.CONVERSATIONS_MARK_AS_READ, id);
        get().updateConversation(id, { unreadCount: 0 });
        set({ totalUnread: await ask(IpcChannel.CONVERSATIONS_COUNT_UNREAD) });
      });
    },

    transferToHuman: (id) => setStatus(IpcChannel.CONVERSATIONS_TRANSFER_TO_HUMAN, id, 'active'),
    returnToBot: (id) => setStatus(IpcChannel.CONVERSATIONS_RETURN_TO_BOT, id, 'bot'),
    resolve: (id) => setStatus(IpcChannel.CONVERSATIONS_RESOLVE, id, 'resolved'),

    async startConversation(phone, name) {
      const { id } = await ask(IpcChannel.CONVERSATIONS_START, { phone, name });
      await get().fetchConversations();
      await get().selectConversation(id);
    },

    async fetchSession(id) {
      const changes = sessionChanges;
      return tryAndLog('Failed to fetch AI session', async () => {
        const activeSession = await ask(IpcChannel.AI_SESSION_GET, id);
        if (isSelected(id) && changes === sessionChanges) set({ activeSession });
      });
    },

    async updateSession(id, cart, state) {
      const last = get().activeSession ?? EMPTY_SESSION;
      const changes = ++sessionChanges;
      if (isSelected(id)) set({ activeSession: { cart: cart ?? last.cart, state: state ?? last.state } });
      const isStored = await tryAndLog('Failed to update AI session', () =>
        ask(IpcChannel.AI_SESSION_UPDATE, { conversationId: id, cart, state }),
      );
      // Read the stored cart again: the AI attendant may have changed it meanwhile, or this change may have failed.
      if (changes === sessionChanges && isSelected(id)) await get().fetchSession(id);
      return isStored;
    },

    async clearSession(id) {
      sessionChanges++;
      return tryAndLog('Failed to clear AI session', async () => {
        await ask(IpcChannel.AI_SESSION_CLEAR, id);
        if (isSelected(id)) set({ activeSession: EMPTY_SESSION });
      });
    },

    async clearConversations(period) {
      try {
        const answer = await ask(IpcChannel.CONVERSATIONS_CLEAR, { period });
        await get().fetchConversations();
        const id = get().selectedConversationId;
        if (id !== null) {
          if (entryOf(id)) await readMessages(id);
          else get().closeConversation();
        }
        return answer;
      } catch (error) {
        console.error('Failed to clear conversations', error);
        return { success: false, error: errorText(error) };
      }
    },

    setSidebarMode: (sidebarMode) => set({ sidebarMode }),

    startPolling() {
      if (isDesktop() || pollTimer) return;
      pollTimer = setInterval(() => void poll(), POLL_INTERVAL);
    },

    stopPolling() {
      clearInterval(pollTimer);
      pollTimer = undefined;
    },
  };
});

type StatusChannel = 'conversations:transferToHuman' | 'conversations:returnToBot' | 'conversations:resolve';

/**
 * Wraps `read` so that all calls made while it is running share one further run. Otherwise, 200 new messages would
 * cause 200 runs.
 */
function shareReads(read: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | undefined;
  let next: Promise<void> | undefined;
  return () => {
    if (next) return next;
    const start = () => {
      next = undefined;
      running = read().finally(() => (running = undefined));
      return running;
    };
    if (!running) return start();
    next = running.then(start, start);
    return next;
  };
}

/**
 * Returns the newly read rows, but reuses the old object of each unchanged row, so that React redraws only changed
 * rows.
 */
function keepSame<Row extends { id: number }>(known: Row[], read: Row[]): Row[] {
  const byId = new Map(known.map((row) => [row.id, row]));
  return read.map((row) => {
    const last = byId.get(row.id);
    return last && JSON.stringify(last) === JSON.stringify(row) ? last : row;
  });
}

const isProbablySameMessage = (
  outgoing: OutgoingMessage,
  { conversationId, direction, type, content }: Message,
): boolean =>
  !outgoing.failure &&
  outgoing.conversationId === conversationId &&
  direction === 'out' &&
  (outgoing.file ? type !== 'text' : outgoing.content === content);

/**
 * Tells staff that a message wasn't sent. The toast links to its chat, because they may have opened another chat
 * meanwhile.
 */
const tellUnsent = (conversation: ConversationEntry | undefined) =>
  toast.error(`Mensagem para ${conversation?.customerName || 'Cliente'} não enviada`, {
    id: 'unsent',
    action: { label: 'Ver', onClick: () => (location.hash = `/conversations?id=${conversation?.id ?? ''}`) },
  });

async function transmit({ conversationId, content, file }: OutgoingMessage): Promise<void> {
  if (!file) {
    await ask(IpcChannel.CONVERSATIONS_SEND_MESSAGE, { conversationId, content });
    return;
  }
  await ask(IpcChannel.CONVERSATIONS_SEND_MEDIA, {
    conversationId,
    base64: await readBase64(file),
    fileName: file.name,
    mimetype: file.type || 'application/octet-stream',
    caption: content,
  });
}

const readBase64 = (file: File): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.addEventListener('load', () => {
      const dataUrl = reader.result as string;
      resolve(dataUrl.slice(dataUrl.indexOf(',') + 1));
    });
    reader.addEventListener('error', () => reject(reader.error ?? new Error('Arquivo ilegível')));
    reader.readAsDataURL(file);
  });
