import type { ConversationEntry, Message } from '@shared/channels/conversations';
import { beforeEach, expect, test, vi } from 'vitest';

import { useConversationStore } from './conversation-store';

const BIA = 1;
const RUI = 2;

let answers: Record<string, (request: never) => unknown>;

const store = () => useConversationStore.getState();

const conversation = (id: number, fields: Partial<ConversationEntry> = {}) =>
  ({ id, status: 'active', unreadCount: 0, ...fields }) as ConversationEntry;

const message = (id: number, conversationId: number, fields: Partial<Message> = {}) =>
  ({ id, conversationId, direction: 'in', sentAt: '2026-12-25 18:30:00', ...fields }) as Message;

beforeEach(() => {
  answers = {
    'conversations:markAsRead': () => ({ success: true }),
    'conversations:countUnread': () => 0,
    'conversations:getMessages': () => [],
    'ai:sessionGet': () => ({ cart: [], state: {} }),
  };
  const invoke = async (channel: string, request: never) => answers[channel]!(request);
  vi.stubGlobal('window', { desktop: { invoke } });
  vi.spyOn(console, 'error').mockReturnValue();
  useConversationStore.setState({
    conversations: [conversation(BIA), conversation(RUI)],
    selectedConversationId: null,
    messages: [],
    outgoing: [],
    activeSession: null,
    totalUnread: 0,
  });
});

test('a customer’s message is counted as unread only once, even if the hub reports it twice', () => {
  useConversationStore.setState({ conversations: [conversation(BIA), conversation(RUI, { status: 'bot' })] });
  store().addMessage(message(101, BIA));
  store().addMessage(message(101, BIA)); // announced twice: as a message and as a notice
  store().addMessage(message(102, BIA, { direction: 'out' }));
  store().addMessage(message(103, RUI));
  expect(store().conversations.map(({ unreadCount }) => unreadCount)).toEqual([1, 1]);
});

test('if staff switch to another chat while the first one is loading, the first chat’s messages and cart aren’t shown', async () => {
  let answerBia!: (messages: Message[]) => void;
  answers['conversations:getMessages'] = ({ conversationId }: { conversationId: number }) =>
    conversationId === BIA ? new Promise((resolve) => (answerBia = resolve)) : [message(202, RUI)];
  answers['ai:sessionGet'] = (id: number) => ({ cart: [], state: { of: id } });

  const first = store().selectConversation(BIA);
  await store().selectConversation(RUI);
  answerBia([message(201, BIA)]);
  await first;
  expect(store().messages.map(({ id }) => id)).toEqual([202]);
  expect(store().activeSession?.state).toEqual({ of: RUI });

  answers['conversations:getMessages'] = () => Promise.reject(new Error('sem conexão'));
  await store().selectConversation(BIA);
  expect(store()).toMatchObject({ messages: [], activeSession: null, loading: false });
});

/** Simulates a back end that sends all messages but this one. Returns the list of the sent messages. */
function refuseToSend(refused: string): string[] {
  const sent: string[] = [];
  answers['conversations:sendMessage'] = async ({ content }: { content: string }) => {
    await Promise.resolve();
    if (content === refused) throw new Error('Sem conexão');
    sent.push(content);
    return { success: true };
  };
  return sent;
}

test('a chat message that can’t be sent doesn’t stop the next messages from being sent', async () => {
  await store().selectConversation(BIA);
  const sent = refuseToSend('Sai já');
  for (const text of ['Oi', 'Sai já', 'Tudo bem?']) store().sendMessage(text);
  await store().selectConversation(RUI); // the messages to Bia are still being sent
  await vi.waitFor(() => expect(sent).toEqual(['Oi', 'Tudo bem?']));
});

test('a message that can’t be sent is kept until staff send it again', async () => {
  await store().selectConversation(BIA);
  refuseToSend('Sai já');
  store().sendMessage('Sai já');
  await store().selectConversation(RUI);
  await vi.waitFor(() =>
    expect(store().outgoing).toMatchObject([{ conversationId: BIA, content: 'Sai já', failure: 'Sem conexão' }]),
  );

  const sent = refuseToSend('');
  store().sendAgain(store().outgoing[0]!);
  await vi.waitFor(() => expect(store().outgoing).toEqual([]));
  expect(sent).toEqual(['Sai já']);
});

const cartOf = (quantity: number) => [{ productId: 7, productName: 'Pizza', unitPrice: 40, quantity }];
const quantity = () => store().activeSession?.cart[0]?.quantity;

test('when staff change the cart of a chat, the screen shows the change even before it is stored', async () => {
  await store().selectConversation(BIA);
  let stored = cartOf(1);
  answers['ai:sessionGet'] = () => ({ cart: stored, state: {} });
  answers['ai:sessionUpdate'] = ({ cart }: { cart: typeof stored }) => {
    stored = cart;
    return { success: true };
  };
  const earlierRead = store().fetchSession(BIA);
  const first = store().updateSession(BIA, cartOf(2));
  const second = store().updateSession(BIA, cartOf(3));
  expect(quantity()).toBe(3);
  await earlierRead;
  expect(quantity()).toBe(3);
  expect(await Promise.all([first, second])).toEqual([true, true]);
  expect(quantity()).toBe(3);
});

test('if a change of a chat’s cart can’t be stored, the screen shows the stored cart again', async () => {
  answers['ai:sessionGet'] = () => ({ cart: cartOf(3), state: {} });
  answers['ai:sessionUpdate'] = () => Promise.reject(new Error('Banco ocupado'));
  await store().selectConversation(BIA);
  expect(await store().updateSession(BIA, cartOf(9))).toBe(false);
  expect(quantity()).toBe(3);
});

test('deleting old chats closes the open chat if it is one of them', async () => {
  await store().selectConversation(BIA);
  answers['conversations:clear'] = () => ({ success: true, deletedCount: 12 });
  answers['conversations:list'] = () => [conversation(RUI)];
  expect(await store().clearConversations('7days')).toEqual({ success: true, deletedCount: 12 });
  expect(store()).toMatchObject({ selectedConversationId: null, activeSession: null });
});

test('clearConversations returns the reason if old chats can’t be deleted', async () => {
  answers['conversations:clear'] = () => Promise.reject(new Error('Falha ao criar backup'));
  expect(await store().clearConversations('all')).toEqual({ success: false, error: 'Falha ao criar backup' });
});
