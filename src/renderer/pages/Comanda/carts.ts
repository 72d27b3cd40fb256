import { browserSession } from '@renderer/lib/browser-session';
import { errorText } from '@renderer/lib/refusals';
import { newId } from '@renderer/lib/request-ids';
import { parseJson } from '@shared/utils/json';
import type { MenuProduct } from '@shared/waiter-api';
import { create } from 'zustand';

import { ask, SessionExpired } from './api';
import { NoConnection, onReturn } from './connection';
import { billShown, cartPath, currentPath, go, placeAt, returnTo, tablePath } from './navigation';
import { notify } from './notices';
import { askAgain } from './useAnswer';

export interface CartLine {
  productId: number;
  productName: string;
  unitPrice: number;
  quantity: number;
  notes: string;
}

export interface Cart {
  lines: CartLine[];
  /** The open orders of its guests, as the waiter saw them. Without it, whoever sits at the table orders. */
  bill?: number[];
  /** Where those guests sit by now. */
  movedTo?: number;
  /** Names what is sent: the kitchen gets it once, however often the phone has to send it. */
  requestId?: string;
  /** When the waiter sent it, while nobody knows yet whether it has arrived. */
  sentAt?: number;
  /** Whose order it is, also when somebody else has the phone by the time that it arrives. */
  sentBy?: { user: string | null; session: string | null };
  /** Why it was sent in vain. */
  refusal?: string;
}

/** By the table's number. */
type Carts = Partial<Record<number, Cart>>;

const KEY = 'zarncomanda_carts';
/** A phone that finds the network again the next morning must not wake up the kitchen with last night's order. */
const SENT_FOR_MS = 15 * 60_000;
const TOO_LATE = 'Ficou muito tempo sem conexão. Confira a conta da mesa antes de enviar de novo.';
const SENDER_IS_OUT = 'A sessão de quem anotou o pedido terminou. Confira a conta da mesa antes de enviar de novo.';
const HAS_ARRIVED = 'O pedido enviado antes já está na cozinha. Confira a conta da mesa antes de enviar este.';
const MAY_HAVE_ARRIVED = 'Pode já ter chegado à cozinha. Confira a conta da mesa antes de enviar de novo.';

const stored = () => parseJson(localStorage.getItem(KEY)) as Carts | null;

/** The orders that this phone hasn't handed over yet. They outlive a reload. */
export const useCarts = create<Carts>()(() => stored() ?? {});

/** Another tab may have sent or corrected some of them meanwhile. What is being chosen in this one stays. */
function latest(): Carts {
  const carts = useCarts.getState();
  const kept = stored();
  const chosen = Object.entries(carts).filter(([, cart]) => cart && !cart.sentAt && !cart.refusal);
  return kept ? { ...Object.fromEntries(chosen), ...kept } : carts;
}

export const cartOf = (tableNumber: number) => (carts: Carts) => carts[tableNumber];

function put(tableNumber: number, cart: Cart | undefined): void {
  const carts = { ...latest(), [tableNumber]: cart };
  try {
    localStorage.setItem(KEY, JSON.stringify(carts));
  } catch {
    // The phone is full: what this tab knows counts.
    localStorage.removeItem(KEY);
  }
  useCarts.setState(carts, true);
}

const whoseIs = ({ bill, movedTo }: Cart) => ({ bill, movedTo });

/** What is changed is another order. One that is on its way stays as it is. */
function changeLines(tableNumber: number, change: (lines: CartLine[]) => CartLine[]): void {
  const cart = useCarts.getState()[tableNumber];
  if (cart?.sentAt) return;
  const lines = change(cart?.lines ?? []);
  const whose = cart ? whoseIs(cart) : { bill: billShown() };
  put(tableNumber, lines.length > 0 ? { ...whose, lines } : undefined);
}

export function addToCart(tableNumber: number, { id, name, price }: MenuProduct): void {
  changeLines(tableNumber, (lines) =>
    lines.some(({ productId }) => productId === id)
      ? lines.map((line) => (line.productId === id ? { ...line, quantity: line.quantity + 1 } : line))
      : [...lines, { productId: id, productName: name, unitPrice: price, quantity: 1, notes: '' }],
  );
}

export function changeLine(tableNumber: number, productId: number, change: Partial<CartLine>): void {
  changeLines(tableNumber, (lines) =>
    lines
      .map((line) => (line.productId === productId ? { ...line, ...change } : line))
      .filter(({ quantity }) => quantity > 0),
  );
}

/** It goes to its guests, wherever they are, or to whoever sits at the table now. */
export function sendCart(tableNumber: number, to: 'guests' | 'table' = 'guests'): void {
  const cart = useCarts.getState()[tableNumber];
  if (!cart || cart.sentAt) return;
  const sentBy = { user: browserSession.user(), session: browserSession.token() };
  const { lines, requestId = newId() } = cart;
  put(tableNumber, { ...(to === 'guests' && whoseIs(cart)), lines, requestId, sentAt: Date.now(), sentBy });
  void deliver(tableNumber);
}

/** For the waiter to correct it. Sent again as it was, it still is the same order. */
export const stopSending = (tableNumber: number): void => takeBack(tableNumber, MAY_HAVE_ARRIVED);

export const discardCart = (tableNumber: number): void => put(tableNumber, undefined);

/** For whoever signs out: what they have sent goes on without them. */
export function tellOfWaitingCarts(): void {
  const tables = Object.entries(useCarts.getState()).flatMap(([number, cart]) => (cart?.sentAt ? [number] : []));
  if (tables.length > 0) notify.error(`Pedido a caminho (mesa ${tables.join(', ')}). Não feche esta página.`);
}

/** Sends what was on its way when the connection, the session or the page ended. */
export function sendWaitingCarts(): void {
  useCarts.setState(latest(), true);
  for (const [number, cart] of Object.entries(useCarts.getState())) if (cart?.sentAt) void deliver(Number(number));
}
onReturn(sendWaitingCarts);

const underway = new Set<string>();

async function deliver(tableNumber: number): Promise<void> {
  const { requestId = '', sentAt = 0, sentBy, lines, bill, movedTo = tableNumber } = useCarts.getState()[tableNumber]!;
  if (underway.has(requestId)) return;
  // Whoever had to type their PIN again has a new session.
  const session = sentBy?.user === browserSession.user() ? undefined : (sentBy?.session ?? undefined);
  if (!session && !browserSession.token()) return;
  if (Date.now() - sentAt > SENT_FOR_MS) return takeBack(tableNumber, TOO_LATE);

  underway.add(requestId);
  // Whoever stopped it meanwhile has a cart of their own again.
  const isStillSent = () => latest()[tableNumber]?.requestId === requestId;
  try {
    const order = { tableNumber: movedTo, bill, items: lines, notes: '', requestId };
    const answer = await ask('POST /orders', { body: order, session });
    if ('movedTo' in answer) {
      if (isStillSent())
        takeBack(tableNumber, `Quem estava na mesa ${tableNumber} está agora na mesa ${answer.movedTo}.`, answer);
      return;
    }
    if (!isStillSent()) return tellOfArrival(tableNumber);
    put(tableNumber, undefined);
    notify.success('Pedido enviado com sucesso!');
    if (isOpen(tableNumber)) returnTo(tablePath(movedTo));
    else askAgain();
  } catch (error) {
    const isOut = error instanceof SessionExpired;
    if (isOut && !session) notify.error(error);
    const comesAgain = error instanceof NoConnection || (isOut && !session);
    if (!comesAgain && isStillSent()) takeBack(tableNumber, isOut ? SENDER_IS_OUT : errorText(error));
  } finally {
    underway.delete(requestId);
  }
}

/** An order has arrived that the waiter had stopped. What they have made of it since is theirs to send or not. */
function tellOfArrival(tableNumber: number): void {
  const cart = latest()[tableNumber];
  if (cart && !cart.sentAt) put(tableNumber, { ...whoseIs(cart), lines: cart.lines, refusal: HAS_ARRIVED });
  notify.error(`Um pedido da mesa ${tableNumber} já tinha ido para a cozinha. Confira a conta.`);
  askAgain();
}

function takeBack(tableNumber: number, refusal: string, news?: { movedTo: number }): void {
  const cart = latest()[tableNumber];
  if (cart) put(tableNumber, { ...whoseIs(cart), lines: cart.lines, requestId: cart.requestId, refusal, ...news });
}

export function isOpen(tableNumber: number): boolean {
  const place = placeAt(currentPath());
  return place.page === 'menu' && place.tableNumber === tableNumber;
}

/** Whoever leaves a table's menu gives up what they never sent. It may have been a slip. */
export function giveUpLeftCarts(): void {
  for (const [number, cart] of Object.entries(useCarts.getState())) {
    const tableNumber = Number(number);
    if (!cart || cart.sentAt || cart.refusal || isOpen(tableNumber)) continue;
    discardCart(tableNumber);
    const takeUpAgain = () => {
      put(tableNumber, cart);
      go(cartPath(tableNumber));
    };
    notify.success(`Sacola da mesa ${tableNumber} descartada`, {
      durationMs: 8000,
      action: { label: 'Desfazer', onPress: takeUpAgain },
    });
  }
}
