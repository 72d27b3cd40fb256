import { browserSession } from '@renderer/lib/browser-session';
import { errorText } from '@renderer/lib/refusals';
import { newId } from '@renderer/lib/request-ids';
import { parseJson } from '@shared/utils/json';
import type { MenuProduct } from '@shared/waiter-api';
import { create } from 'zustand';

import { ask, SessionExpired } from './api';
import { NoConnection, onReturn } from './connection';
import { cartPath, currentPath, go, openOrdersShown, placeAt, returnTo, tablePath } from './navigation';
import { notify } from './notices';
import { reloadShownAnswers } from './useAnswer';

export interface CartLine {
  productId: number;
  productName: string;
  unitPrice: number;
  quantity: number;
  notes: string;
}

interface Order {
  lines: CartLine[];
  /**
   * The table's open orders when the cart was started. The restaurant's computer uses these ids to notice that the
   * guests have changed tables.
   */
  bill?: number[];
  /** The guests' new table. Set when the order is refused because the guests have moved. */
  movedTo?: number;
  /**
   * Set when the order is first sent. If it is sent again unchanged, the id is the same, so the kitchen gets it once.
   */
  requestId?: string;
}

/**
 * A waiter's order for a table, until the kitchen has received it:
 * - `filling`: the waiter is choosing dishes.
 * - `sending`: the request is repeated until the restaurant's computer replies, for at most 15 minutes.
 * - `onHold`: the waiter must check the order before it is sent, or sent again. `refusal` tells the waiter why.
 */
export type Cart = Order &
  (
    | { state: 'filling' }
    | { state: 'sending'; requestId: string; sentAt: number; sentBy: Sender }
    | { state: 'onHold'; refusal: string }
  );

/** The waiter who sent the order: the values of `browserSession.user()` and `browserSession.token()` at that time. */
interface Sender {
  user: string | null;
  session: string | null;
}

/** The carts by the numbers of their tables. */
type Carts = Partial<Record<number, Cart>>;

const KEY = 'zarncomanda_carts';
/** How long an order is retried. Without a limit, last night's order could reach the kitchen in the morning. */
const RESENT_FOR_MS = 15 * 60_000;
const TOO_LATE = 'O celular ficou muito tempo sem conexão. Confira a conta da mesa antes de enviar de novo.';
const SENDER_IS_OUT = 'O acesso de quem anotou o pedido terminou. Confira a conta da mesa antes de enviar de novo.';
const HAS_ARRIVED = 'O pedido enviado antes já está na cozinha. Confira a conta da mesa antes de enviar este.';
const MAY_HAVE_ARRIVED = 'Este pedido pode já ter chegado à cozinha. Confira a conta da mesa antes de enviar de novo.';

function storedCarts(): Carts | undefined {
  const carts = parseJson(localStorage.getItem(KEY)) as Record<string, object> | undefined;
  return carts && Object.fromEntries(Object.entries(carts).map(([number, cart]) => [number, withState(cart)]));
}

/** Adds the fields that are missing in carts from an older version of this page. */
function withState(cart: object): Cart {
  const state = 'sentAt' in cart ? 'sending' : 'refusal' in cart ? 'onHold' : 'filling';
  return { state, sentBy: { user: null, session: null }, ...cart } as Cart;
}

/** The carts of this phone. localStorage keeps a copy, so that a reload of the page loses no order. */
export const useCarts = create<Carts>()(() => storedCarts() ?? {});

/**
 * Merges the carts being filled in this tab with those in localStorage. The stored ones win, because another tab may
 * have changed them.
 */
function latestCarts(): Carts {
  const carts = useCarts.getState();
  const kept = storedCarts();
  const filledInThisTab = Object.entries(carts).filter(([, cart]) => cart?.state === 'filling');
  return kept ? { ...Object.fromEntries(filledInThisTab), ...kept } : carts;
}

export const cartOf = (tableNumber: number) => (carts: Carts) => carts[tableNumber];

function storeCart(tableNumber: number, cart: Cart | undefined): void {
  const carts = { ...latestCarts(), [tableNumber]: cart };
  try {
    localStorage.setItem(KEY, JSON.stringify(carts));
  } catch {
    // The phone's storage is full, so the carts are only kept in memory. Delete the stored carts, which are outdated.
    localStorage.removeItem(KEY);
  }
  useCarts.setState(carts, true);
}

const guestsOf = ({ bill, movedTo }: Cart) => ({ bill, movedTo });

function changeLines(tableNumber: number, change: (lines: CartLine[]) => CartLine[]): void {
  const cart = useCarts.getState()[tableNumber];
  if (cart?.state === 'sending') return;
  const lines = change(cart?.lines ?? []);
  const guests = cart ? guestsOf(cart) : { bill: openOrdersShown() };
  // Leave out the cart's `requestId`: the changed cart is a new order, and gets a new id when it is sent.
  storeCart(tableNumber, lines.length > 0 ? { state: 'filling', ...guests, lines } : undefined);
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

export function sendCart(tableNumber: number, to: 'guestsTable' | 'thisTable' = 'guestsTable'): void {
  const cart = useCarts.getState()[tableNumber];
  if (!cart || cart.state === 'sending') return;
  const sentBy = { user: browserSession.user(), session: browserSession.token() };
  const { lines, requestId = newId() } = cart;
  const guests = to === 'guestsTable' ? guestsOf(cart) : {};
  storeCart(tableNumber, { state: 'sending', ...guests, lines, requestId, sentAt: Date.now(), sentBy });
  void deliver(tableNumber);
}

/** Puts an order on hold, so that the waiter can correct it. The kitchen may have received it already. */
export const stopSending = (tableNumber: number): void => putOnHold(tableNumber, MAY_HAVE_ARRIVED);

export const discardCart = (tableNumber: number): void => storeCart(tableNumber, undefined);

/** Call this when a waiter signs out. If orders are still being sent, it warns the waiter not to close the page. */
export function warnOfUnsentCarts(): void {
  const tables = Object.entries(useCarts.getState()).flatMap(([number, cart]) =>
    cart?.state === 'sending' ? [number] : [],
  );
  if (tables.length > 0) notify.error(`Enviando o pedido (mesa ${tables.join(', ')}). Não feche esta página.`);
}

/**
 * Sends every order again that the restaurant's computer hasn't confirmed yet, for example after a lost connection or a
 * reload of the page.
 */
export function resendCarts(): void {
  useCarts.setState(latestCarts(), true);
  for (const [number, cart] of Object.entries(useCarts.getState())) {
    if (cart?.state === 'sending') void deliver(Number(number));
  }
}
onReturn(resendCarts);

/** The requestIds of the orders whose request is still running, so that none is sent twice at the same time. */
const underway = new Set<string>();

/** Sends an order. Without an answer, the cart stays `sending`, and `resendCarts` tries again. */
async function deliver(tableNumber: number): Promise<void> {
  const cart = useCarts.getState()[tableNumber];
  if (cart?.state !== 'sending' || underway.has(cart.requestId)) return;
  const { requestId, sentAt, sentBy, lines, bill, movedTo = tableNumber } = cart;
  // If the waiter who took the order has signed out, send it with their old session, so that it is stored under their
  // name.
  const oldSession = sentBy.user === browserSession.user() ? undefined : (sentBy.session ?? undefined);
  if (!oldSession && !browserSession.token()) return;
  if (Date.now() - sentAt > RESENT_FOR_MS) return putOnHold(tableNumber, TOO_LATE);

  underway.add(requestId);
  // True if the waiter hasn't changed or discarded the order since it was sent.
  const isSameOrder = () => latestCarts()[tableNumber]?.requestId === requestId;
  try {
    const order = { tableNumber: movedTo, bill, items: lines, notes: '', requestId };
    const answer = await ask('POST /orders', { body: order, session: oldSession });
    if ('movedTo' in answer) {
      const news = `os clientes da mesa ${tableNumber} passaram para a mesa ${answer.movedTo}`;
      const refusal = `O pedido não foi enviado: ${news}. Escolha abaixo a mesa certa.`;
      if (isSameOrder()) putOnHold(tableNumber, refusal, answer);
      return;
    }
    if (!isSameOrder()) return tellOfEarlierOrder(tableNumber);
    storeCart(tableNumber, undefined);
    notify.success('Pedido enviado com sucesso!');
    if (isOpen(tableNumber)) returnTo(tablePath(movedTo));
    else reloadShownAnswers();
  } catch (error) {
    const hasExpired = error instanceof SessionExpired;
    const hasSignedOut = Boolean(oldSession);
    const waitsForPin = hasExpired && !hasSignedOut;
    if (waitsForPin) notify.error(error);
    const isSentAgain = waitsForPin || error instanceof NoConnection;
    if (!isSentAgain && isSameOrder()) putOnHold(tableNumber, hasExpired ? SENDER_IS_OUT : errorText(error));
  } finally {
    underway.delete(requestId);
  }
}

/** Warns the waiter that the kitchen has received an order which the waiter has changed or discarded since. */
function tellOfEarlierOrder(tableNumber: number): void {
  const cart = latestCarts()[tableNumber];
  // Put the table's present cart on hold until the waiter has checked it. It may repeat dishes of the received order.
  if (cart && cart.state !== 'sending') {
    storeCart(tableNumber, { state: 'onHold', ...guestsOf(cart), lines: cart.lines, refusal: HAS_ARRIVED });
  }
  notify.error(`Um pedido da mesa ${tableNumber} já tinha ido para a cozinha. Confira a conta.`);
  reloadShownAnswers();
}

function putOnHold(tableNumber: number, refusal: string, change?: { movedTo: number }): void {
  const cart = latestCarts()[tableNumber];
  if (!cart) return;
  const { lines, requestId } = cart;
  storeCart(tableNumber, { state: 'onHold', ...guestsOf(cart), lines, requestId, refusal, ...change });
}

export function isOpen(tableNumber: number): boolean {
  const place = placeAt(currentPath());
  return place.page === 'menu' && place.tableNumber === tableNumber;
}

/** Discards the carts that the waiter has left without sending them. A button in the notice restores the cart. */
export function discardLeftCarts(): void {
  for (const [number, cart] of Object.entries(useCarts.getState())) {
    const tableNumber = Number(number);
    if (cart?.state !== 'filling' || isOpen(tableNumber)) continue;
    discardCart(tableNumber);
    const restore = () => {
      storeCart(tableNumber, cart);
      go(cartPath(tableNumber));
    };
    notify.success(`Sacola da mesa ${tableNumber} descartada`, {
      durationMs: 8000,
      action: { label: 'Desfazer', onPress: restore },
    });
  }
}
