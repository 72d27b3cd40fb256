import { toast } from '@renderer/ui';
import { useEffect, useRef } from 'react';
import { useLocation, useNavigate } from 'react-router';

import type { Sale } from './sale';

/** On its way back to the screen, which starts with it. */
let recovered: Sale | null = null;
export const recoveredSale = (): Sale | null => recovered;

/**
 * One key leaves the screen, and ten dishes take a minute to type: whoever left them by mistake can fetch them back.
 * Returns what to call once the sale is made.
 */
export function useRecovery(sale: Sale): () => void {
  const { pathname, search } = useLocation();
  const navigate = useNavigate();
  const left = useRef<() => void>(undefined);
  const isSold = useRef(false);
  useEffect(() => {
    left.current = () => {
      if (isSold.current || sale.lines.length === 0) return;
      const recover = () => {
        recovered = sale;
        void navigate(pathname + search);
      };
      toast.message('Pedido descartado', { duration: 10_000, action: { label: 'Recuperar', onClick: recover } });
    };
  });

  useEffect(() => {
    recovered = null;
    return () => left.current?.();
  }, []);

  return () => (isSold.current = true);
}
