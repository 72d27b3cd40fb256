import { useIpc } from '@renderer/lib';
import { toast } from '@renderer/ui';
import type { ProductDetails, ProductSummary } from '@shared/channels/menu';
import { IpcChannel } from '@shared/types/ipc.types';
import { type ReactNode, useCallback, useState } from 'react';

import type { CartLine } from './cart';
import { type ProductChoice, ProductOptionsModal } from './ProductOptionsModal';

const PLAIN: ProductChoice = { quantity: 1, extras: [], notes: '' };

interface Options {
  /** Hands a product on as a line, once it is known how it is wanted. */
  pick: (product: ProductSummary) => Promise<void>;
  /** To be drawn by the page: asks for the options of what was picked. */
  dialog: ReactNode;
}

/** `onAdd` stays the same between two draws, and `pick` with it. */
export function useOptions(onAdd: (line: CartLine) => void): Options {
  const { invoke } = useIpc();
  // Two quick taps may both need options: the second waits for the first.
  const [waiting, setWaiting] = useState<ProductDetails[]>([]);
  const [first] = waiting;

  const add = useCallback(
    ({ id, name, price }: Pick<ProductSummary, 'id' | 'name' | 'price'>, choice: ProductChoice) =>
      onAdd({ productId: id, productName: name, unitPrice: price, ...choice }),
    [onAdd],
  );

  const pick = useCallback(
    async (product: ProductSummary) => {
      const details = await invoke(IpcChannel.MENU_GET_PRODUCT, product.id).catch(() => null);
      if (!details) toast.error('Erro ao carregar adicionais do produto');
      else if (details.extraGroups.length + details.extras.length === 0) add(product, PLAIN);
      else setWaiting((others) => [...others, details]);
    },
    [invoke, add],
  );

  const next = () => setWaiting(waiting.slice(1));
  const dialog = first && (
    <ProductOptionsModal
      key={waiting.length}
      product={first}
      onClose={next}
      onConfirm={(choice) => {
        add(first, choice);
        next();
      }}
    />
  );
  return { pick, dialog };
}
