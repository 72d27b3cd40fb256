import { requestIds } from '@renderer/lib/request-ids';
import { toast } from '@renderer/ui';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useLocation, useNavigate } from 'react-router';

import type { Sale } from './sale';

/** A sale with what names its request: taken up again, it still is the same order. */
interface Cart {
  sale: Sale;
  idOf: ReturnType<typeof requestIds>;
}

/** On its way back to the screen, which starts with it. */
let recovered: Cart | null = null;

/**
 * What is being sold on this screen. One key leaves it, and ten dishes take a minute to type: whoever left them by mistake
 * can fetch them back. What was sent goes its way without them.
 */
export function useSale(begin: () => Sale) {
  const { pathname, search } = useLocation();
  const navigate = useNavigate();
  const [cart, setCart] = useState<Cart>(() => recovered ?? { sale: begin(), idOf: requestIds() });
  const isSent = useRef(false);
  const isGone = useRef(false);
  const [address] = useState(() => window.location.href);
  // This screen stands until the next one has loaded.
  const isLeft = () => isGone.current || window.location.href !== address;
  const offerBack = useRef<(title: string) => void>(undefined);
  useEffect(() => {
    offerBack.current = (title) => {
      const { lines, tableNumber } = cart.sale;
      if (lines.length === 0) return;
      const recover = () => {
        recovered = cart;
        // A sale that was begun meanwhile makes room, and can be fetched back itself.
        void navigate(pathname + search, { state: { recovery: Date.now() } });
      };
      const action = { label: 'Recuperar', onClick: recover };
      // The guests go on waiting, also while the drawer is counted before it can be sent.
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

  /** Answers whether there was still time: what is on its way stays as it is. */
  const change = useCallback((changes: (sale: Sale) => Partial<Sale>): boolean => {
    if (isSent.current) toast.warning('O pedido já está a caminho.', { id: 'underway' });
    else setCart(({ sale, idOf }) => ({ sale: { ...sale, ...changes(sale) }, idOf }));
    return !isSent.current;
  }, []);

  /** Answers whether it was sold. */
  async function send(request: Promise<unknown>): Promise<boolean> {
    isSent.current = true;
    isSent.current = Boolean(await request);
    if (!isSent.current && isLeft()) offerBack.current?.('O pedido não foi enviado');
    return isSent.current;
  }

  return { ...cart, change, send, isLeft };
}
