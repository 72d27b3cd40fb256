import { ChevronRight } from 'lucide-react';

import { isOpen, useCarts } from '../carts';
import { cartPath, go } from '../navigation';

/** The carts that are being sent or are on hold, except the one on the screen. */
export const useWaitingCarts = () =>
  Object.entries(useCarts())
    .map(([number, cart]) => ({ tableNumber: Number(number), cart }))
    .filter(({ tableNumber, cart }) => cart && cart.state !== 'filling' && !isOpen(tableNumber));

/** A bar above every page for each cart that is being sent or is on hold. Pressing it opens the cart. */
export function WaitingCarts() {
  return useWaitingCarts().map(({ tableNumber, cart }) => (
    <button
      key={tableNumber}
      type="button"
      onClick={() => go(cartPath(tableNumber))}
      className={`${cart?.state === 'onHold' ? 'tint-danger' : 'tint-info'} tinted flex min-h-12 items-center justify-between gap-2 border-b px-4 py-2 text-left font-semibold`}
    >
      {cart?.state === 'onHold'
        ? `O pedido da mesa ${tableNumber} não foi enviado`
        : `Enviando o pedido da mesa ${tableNumber}…`}
      <ChevronRight aria-hidden className="size-5 shrink-0" />
    </button>
  ));
}
