import { setTimeout as wait } from 'node:timers/promises';

import { answerByRoute, type RecordedRequest, startStandIn } from './stand-in';
import page from './whatsapp.html?raw';

export interface ChatMessage {
  id: string;
  from: 'customer' | 'restaurant';
  text: string;
  file?: { mimetype: string; name?: string; base64?: string };
  at: number;
}

type News = Record<string, unknown> & { event: string; id?: string };

const NEWS_WAIT_MS = 10_000;
const OK = { status: 200, body: { success: true } };
const AWAY = { status: 503, body: { error: 'Sem conexão' } };

/**
 * A stand-in for WhatsApp, which ZarnFood uses if ZARNFOOD_WHATSAPP_URL names its address. Tests call these functions,
 * or send the same requests by HTTP:
 *
 * - `write('5511987654321', { text, name })` sends a customer's message, and `remove(phone, id)` deletes it for
 *   everyone. `chatOf(phone)` returns all messages of the chat, as the customer sees them.
 * - `drop()` breaks the connection. Customers can still write. `restore()` brings it back and delivers their messages,
 *   and the last few before the break once more.
 * - `scan()` pairs the restaurant's phone, as if its owner had scanned the QR code. `unlink()` ends the pairing on the
 *   phone. At the beginning it is paired.
 * - `loseAnswers(0.1)` delivers every tenth message of the restaurant, but answers with an error.
 */
export async function startWhatsApp({ port = 0, isPaired = true, chance = Math.random } = {}) {
  const chats = new Map<string, ChatMessage[]>();
  const files = new Map<string, Buffer>();
  /** Messages whose arrival ZarnFood hasn't confirmed. They are delivered again when it reconnects. */
  let undelivered: News[] = [];
  let lastDelivered: News[] = [];
  let news: { number: number; entry: News }[] = [];
  let session = 0;
  let lastNumber = 0;
  let lastId = 0;
  let isUp = true;
  let lost = 0;
  let wake = () => {};
  let change = new Promise<void>((resolve) => (wake = resolve));

  function tell(...entries: News[]): void {
    news.push(...entries.map((entry) => ({ number: ++lastNumber, entry })));
    stir();
  }
  function stir(): void {
    wake();
    change = new Promise<void>((resolve) => (wake = resolve));
  }

  const chatOf = (phone: string): ChatMessage[] => {
    const chat = chats.get(phone) ?? [];
    chats.set(phone, chat);
    return chat;
  };

  function write(
    phone: string,
    said: { text?: string; name?: string; id?: string; file?: ChatMessage['file']; writtenAt?: number },
  ): string {
    const { text = '', name, id = `M${++lastId}`, file, writtenAt = Date.now() } = said;
    chatOf(phone).push({ id, from: 'customer', text, file, at: Date.now() });
    if (file?.base64) files.set(id, Buffer.from(file.base64, 'base64'));
    const [kind] = file?.mimetype.split('/', 1) ?? [];
    deliver(phone, {
      id,
      name,
      type: !file ? 'text' : ['image', 'audio', 'video'].includes(kind!) ? kind : 'document',
      text,
      file: file && { mimetype: file.mimetype, name: file.name },
      writtenAt,
    });
    return id;
  }

  function remove(phone: string, id: string): void {
    const chat = chatOf(phone);
    chat.splice(0, Infinity, ...chat.filter((message) => message.id !== id));
    deliver(phone, { id: `M${++lastId}`, type: 'text', text: '', deletes: id, writtenAt: Date.now() });
  }

  function deliver(phone: string, message: { id: string; [field: string]: unknown }): void {
    const address = phone.includes('@') ? phone : `${phone}@s.whatsapp.net`;
    const entry = { event: 'message', id: message.id, message: { ...message, address } };
    undelivered.push(entry);
    if (isUp && isPaired) tell(entry);
  }

  function connect() {
    if (!isUp) return AWAY;
    session++;
    news = [];
    if (isPaired) tell({ event: 'open' }, ...lastDelivered, ...undelivered);
    else tell({ event: 'code', code: `pareamento-${session}` });
    return { status: 200, body: { session } };
  }

  async function answerNews({ path }: RecordedRequest, asked: string) {
    const after = Number(new URL(path, 'http://x').searchParams.get('after'));
    const until = Date.now() + NEWS_WAIT_MS;
    for (;;) {
      if (!isUp) return AWAY;
      if (Number(asked) !== session) return isPaired ? AWAY : { status: 401, body: { error: 'Aparelho desconectado' } };
      const delivered = new Set(news.filter(({ number }) => number <= after).map(({ entry }) => entry));
      if (delivered.size > 0) {
        lastDelivered = [...delivered].filter(({ event }) => event === 'message').slice(-3);
        undelivered = undelivered.filter((entry) => !delivered.has(entry));
        news = news.filter(({ entry }) => !delivered.has(entry));
      }
      if (news.length > 0 || Date.now() > until) {
        return { status: 200, body: { last: news.at(-1)?.number ?? after, events: news.map(({ entry }) => entry) } };
      }
      await Promise.race([change, wait(NEWS_WAIT_MS, undefined, { ref: false })]);
    }
  }

  function take({ body }: RecordedRequest) {
    if (!isUp || !isPaired) return AWAY;
    const { id, to, text, file } = body as { id: string; to: string; text: string; file?: ChatMessage['file'] };
    const chat = chatOf(to.replace('@s.whatsapp.net', ''));
    if (!chat.some((known) => known.id === id)) chat.push({ id, from: 'restaurant', text, file, at: Date.now() });
    return chance() < lost ? AWAY : OK;
  }

  const drop = () => {
    isUp = false;
    session++; // ends the session, even if the connection is back before ZarnFood sends its next request
    stir();
  };
  const restore = () => void (isUp = true);
  const scan = () => {
    isPaired = true;
    tell({ event: 'open' }, ...undelivered);
  };
  const unlink = () => {
    isPaired = false;
    session++;
    stir();
  };

  const state = () => ({ isUp, isPaired, customers: [...chats.keys()] });
  const server = await startStandIn(
    answerByRoute({
      'POST /session': connect,
      'GET /session/{session}/news': answerNews,
      'POST /messages': take,
      'GET /files/{id}': (_request, id) => (files.has(id!) ? { status: 200, body: files.get(id!) } : { status: 404 }),
      'GET /numbers/{phone}': (_request, phone) => ({ status: 200, body: { address: `${phone}@s.whatsapp.net` } }),
      'POST /logout': () => {
        unlink();
        return OK;
      },

      'GET /': () => ({ status: 200, body: page }),
      'GET /state': () => ({ status: 200, body: state() }),
      'GET /customers/{phone}/messages': (_request, phone) => ({ status: 200, body: chatOf(phone!) }),
      'POST /customers/{phone}/messages': ({ body }, phone) => ({ status: 200, body: { id: write(phone!, body) } }),
      'DELETE /customers/{phone}/messages/{id}': (_request, phone, id) => {
        remove(phone!, id!);
        return OK;
      },
      'POST /connection': ({ body }) => {
        if (body.isUp) restore();
        else drop();
        return OK;
      },
      'POST /phone': ({ body }) => {
        if (body.isPaired) scan();
        else unlink();
        return OK;
      },
    }),
    port,
  );
  return {
    ...server,
    write,
    remove,
    chatOf,
    drop,
    restore,
    scan,
    unlink,
    loseAnswers: (share: number): void => void (lost = share),
  };
}
