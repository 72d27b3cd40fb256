import { isDesktop } from '@renderer/lib/desktop';
import { errorText } from '@renderer/lib/errors';
import type { AiSession } from '@shared/channels/ai';
import type { ConversationEntry, KeptHistory, Message } from '@shared/channels/conversations';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Outcome } from '@shared/types/outcome';
import { create } from 'zustand';

import { ask, logged } from './ask';

const POLL_INTERVAL = 5000;
/** Long enough for the attendant to have written its session after its message. */
const SESSION_DELAY = 100;
const EMPTY_SESSION: AiSession = { cart: [], state: {} };

interface ConversationState {
  /** The latest message first. */
  conversations: ConversationEntry[];
  /** The one whose messages are on the screen. */
  selectedConversationId: number | null;
  /** Of the selected conversation, in the order in which they were sent. */
  messages: Message[];
  loading: boolean;
  /** What waits for a person: conversations that the attendant handles don't count. */
  totalUnread: number;
  /** The attendant's cart in the selected conversation. */
  activeSession: AiSession | null;
  /** Which panel stands beside the messages. */
  sidebarMode: 'pos' | 'info';

  fetchConversations: () => Promise<void>;
  selectConversation: (id: number) => Promise<void>;
  /** Answer whether it was sent. The message itself comes back as an event. */
  sendMessage: (content: string) => Promise<boolean>;
  sendMedia: (file: File, caption: string) => Promise<boolean>;
  /** A message was stored. The same one may be handed in more than once. */
  addMessage: (message: Message) => void;
  updateMessage: (id: number, content: string) => void;
  updateConversation: (id: number, changes: Partial<ConversationEntry>) => void;
  markAsRead: (id: number) => Promise<void>;
  /** These three fail with a message for the user. */
  transferToHuman: (id: number) => Promise<void>;
  returnToBot: (id: number) => Promise<void>;
  resolve: (id: number) => Promise<void>;
  startConversation: (phone: string, name: string) => Promise<void>;
  fetchSession: (id: number) => Promise<void>;
  /** What isn't given stays as it is. */
  updateSession: (id: number, cart?: AiSession['cart'], state?: AiSession['state']) => Promise<void>;
  clearSession: (id: number) => Promise<void>;
  clearConversations: (period: KeptHistory) => Promise<Outcome<{ deletedCount: number }>>;
  setSidebarMode: (mode: ConversationState['sidebarMode']) => void;
  /** For browsers, which hear no events. */
  startPolling: () => void;
  stopPolling: () => void;
}

let pollTimer: ReturnType<typeof setInterval> | undefined;

export const useConversationStore = create<ConversationState>()((set, get) => {
  /** Messages already counted: each is announced both as a message and as a notice. */
  const seen = new Set<number>();

  const setConversations = (conversations: ConversationEntry[]) =>
    set({ conversations, totalUnread: countUnread(conversations) });
  const change = (id: number, changes: Partial<ConversationEntry>) =>
    get().conversations.map((each) => (each.id === id ? { ...each, ...changes } : each));
  /** An answer about one customer never lands under the name of the next. */
  const isSelected = (id: number) => get().selectedConversationId === id;

  async function readMessages(conversationId: number) {
    const messages = await ask(IpcChannel.CONVERSATIONS_GET_MESSAGES, { conversationId });
    if (isSelected(conversationId)) set({ messages });
  }

  async function setStatus(channel: StatusChannel, id: number, status: ConversationEntry['status']) {
    await ask(channel, id);
    get().updateConversation(id, { status });
  }

  return {
    conversations: [],
    selectedConversationId: null,
    messages: [],
    loading: false,
    totalUnread: 0,
    activeSession: null,
    sidebarMode: 'pos',

    async fetchConversations() {
      set({ loading: true });
      await logged('Failed to fetch conversations', async () =>
        setConversations(await ask(IpcChannel.CONVERSATIONS_LIST)),
      );
      set({ loading: false });
    },

    async selectConversation(id) {
      set({ selectedConversationId: id, messages: [], activeSession: null, loading: true });
      await logged('Failed to select conversation', async () => {
        await readMessages(id);
        await get().fetchSession(id);
        if (isSelected(id)) await get().markAsRead(id);
      });
      if (isSelected(id)) set({ loading: false });
    },

    async sendMessage(content) {
      const conversationId = get().selectedConversationId;
      if (conversationId === null) return false;
      return logged('Failed to send message', () =>
        ask(IpcChannel.CONVERSATIONS_SEND_MESSAGE, { conversationId, content }),
      );
    },

    async sendMedia(file, caption) {
      const conversationId = get().selectedConversationId;
      if (conversationId === null) return false;
      return logged('Failed to send media', async () =>
        ask(IpcChannel.CONVERSATIONS_SEND_MEDIA, {
          conversationId,
          base64: await readBase64(file),
          fileName: file.name,
          mimetype: file.type || 'application/octet-stream',
          caption,
        }),
      );
    },

    addMessage(message) {
      const { id, conversationId, direction, sentAt } = message;
      if (seen.has(id) || get().messages.some((known) => known.id === id)) return;
      seen.add(id);
      const isOpen = isSelected(conversationId);
      if (isOpen) {
        set(({ messages }) => ({ messages: [...messages, message] }));
        setTimeout(() => void get().fetchSession(conversationId), SESSION_DELAY);
      }
      const unread = get().conversations.find((each) => each.id === conversationId)?.unreadCount ?? 0;
      const unreadCount = isOpen ? 0 : unread + (direction === 'in' ? 1 : 0);
      setConversations(change(conversationId, { lastMessageAt: sentAt, unreadCount }));
      // Whoever has the conversation open reads along, and the next list must know.
      if (isOpen && direction === 'in') void get().markAsRead(conversationId);
    },

    updateMessage: (id, content) =>
      set(({ messages }) => ({ messages: messages.map((each) => (each.id === id ? { ...each, content } : each)) })),

    updateConversation: (id, changes) => setConversations(change(id, changes)),

    async markAsRead(id) {
      await logged('Failed to mark as read', async () => {
        await ask(IpcChannel.CONVERSATIONS_MARK_AS_READ, id);
        get().updateConversation(id, { unreadCount: 0 });
      });
    },

    transferToHuman: (id) => setStatus(IpcChannel.CONVERSATIONS_TRANSFER_TO_HUMAN, id, 'active'),
    returnToBot: (id) => setStatus(IpcChannel.CONVERSATIONS_RETURN_TO_BOT, id, 'bot'),
    resolve: (id) => setStatus(IpcChannel.CONVERSATIONS_RESOLVE, id, 'resolved'),

    async startConversation(phone, name) {
      await logged('Failed to start conversation', async () => {
        const { id } = await ask(IpcChannel.CONVERSATIONS_START, { phone, name });
        await get().fetchConversations();
        await get().selectConversation(id);
      });
    },

    async fetchSession(id) {
      await logged('Failed to fetch AI session', async () => {
        const activeSession = await ask(IpcChannel.AI_SESSION_GET, id);
        if (isSelected(id)) set({ activeSession });
      });
    },

    async updateSession(id, cart, state) {
      await logged('Failed to update AI session', async () => {
        await ask(IpcChannel.AI_SESSION_UPDATE, { conversationId: id, cart, state });
        if (!isSelected(id)) return;
        const last = get().activeSession ?? EMPTY_SESSION;
        set({ activeSession: { cart: cart ?? last.cart, state: state ?? last.state } });
      });
    },

    async clearSession(id) {
      await logged('Failed to clear AI session', async () => {
        await ask(IpcChannel.AI_SESSION_CLEAR, id);
        if (isSelected(id)) set({ activeSession: EMPTY_SESSION });
      });
    },

    async clearConversations(period) {
      try {
        const answer = await ask(IpcChannel.CONVERSATIONS_CLEAR, { period });
        await get().fetchConversations();
        const { conversations, selectedConversationId: id } = get();
        if (id !== null) {
          if (conversations.some((each) => each.id === id)) await readMessages(id);
          else set({ selectedConversationId: null, messages: [], activeSession: null });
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
      pollTimer = setInterval(() => {
        void get().fetchConversations();
        const id = get().selectedConversationId;
        // A read that fails changes nothing; the next one comes soon.
        if (id !== null) readMessages(id).catch(() => {});
      }, POLL_INTERVAL);
    },

    stopPolling() {
      clearInterval(pollTimer);
      pollTimer = undefined;
    },
  };
});

type StatusChannel = 'conversations:transferToHuman' | 'conversations:returnToBot' | 'conversations:resolve';

const countUnread = (conversations: ConversationEntry[]) =>
  conversations.reduce((sum, { status, unreadCount }) => sum + (status === 'bot' ? 0 : unreadCount), 0);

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
