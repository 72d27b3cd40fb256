import { requestIds } from '@renderer/lib/request-ids';
import { toast } from '@renderer/ui';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useLocation, useNavigate } from 'react-router';

import type { Sale } from './sale';

interface Cart {
  sale: Sale;
  /** Returns the sale's request id. An unchanged sale keeps its id, so it is recorded only once if it is sent again. */
  idOf: ReturnType<typeof requestIds>;
}

/** The sale that staff have just recovered with the button "Recuperar". The next sale screen starts with it. */
let recovered: Cart | null = null;

/**
 * Holds the sale that staff are entering. If they leave the screen before sending the sale, a message offers to recover
 * it.
 */
export function useSale(begin: () => Sale) {
  const { pathname, search } = useLocation();
  const navigate = useNavigate();
  const [cart, setCart] = useState<Cart>(() => recovered ?? { sale: begin(), idOf: requestIds() });
  const isSent = useRef(false);
  const isGone = useRef(false);
  const [address] = useState(() => window.location.href);
  // True if staff have left this screen. `isGone` is only set when this component unmounts, after the next page has
  // loaded, so the URL is checked, too.
  const isLeft = () => isGone.current || window.location.href !== address;
  const offerBack = useRef<(title: string) => void>(undefined);
  useEffect(() => {
    offerBack.current = (title) => {
      const { lines, tableNumber } = cart.sale;
      if (lines.length === 0) return;
      const recover = () => {
        recovered = cart;
        // A new `recovery` value changes the page's React key, so the sale screen is created again, with the recovered
        // cart.
        void navigate(pathname + search, { state: { recovery: Date.now() } });
      };
      const action = { label: 'Recuperar', onClick: recover };
      // The message about a table's order stays until staff close it, because guests are waiting for their food.
      if (tableNumber) toast.message(`O pedido da mesa ${tableNumber} não foi enviado`, { duration: Infinity, action });
      else toast.message(title, { duration: 10_000, action });
    };
  });

  useEffect(() => {
    recovered = null;
    isGone.current = false;
    return () => {
      isGone.current = true;
      if (!isSent.current) offerBack.current?.('Pedido descartado');
    };
  }, []);

  /** Changes the sale. Returns false if it can't be changed any more, because it has already been sent. */
  const change = useCallback((changes: (sale: Sale) => Partial<Sale>): boolean => {
    if (isSent.current)
      toast.warning('O pedido já está sendo enviado e não pode mais ser alterado.', { id: 'underway' });
    else setCart(({ sale, idOf }) => ({ sale: { ...sale, ...changes(sale) }, idOf }));
    return !isSent.current;
  }, []);

  /**
   * Blocks changes to the sale while `request` sends it, and allows them again if that fails. Returns true if the sale
   * was recorded.
   */
  async function send(request: Promise<unknown>): Promise<boolean> {
    isSent.current = true;
    isSent.current = Boolean(await request);
    if (!isSent.current && isLeft()) offerBack.current?.('O pedido não foi enviado');
    return isSent.current;
  }

  return { ...cart, change, send, isLeft };
}
