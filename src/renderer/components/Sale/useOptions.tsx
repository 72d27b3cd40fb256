import { useIpc } from '@renderer/lib';
import { toast } from '@renderer/ui';
import type { ProductDetails, ProductSummary } from '@shared/channels/menu';
import { IpcChannel } from '@shared/types/ipc.types';
import { type ReactNode, useCallback, useState } from 'react';

import type { CartLine } from './cart';
import { type ProductChoice, ProductOptionsModal } from './ProductOptionsModal';

const PLAIN: ProductChoice = { quantity: 1, extras: [], notes: '' };

interface Options {
  /** Adds a product to the cart. If the product has options or extras, a dialog asks for them first. */
  pick: (product: ProductSummary) => Promise<void>;
  /** The dialog for options and extras, if one is open. The page must render it. */
  dialog: ReactNode;
}

/**
 * Lets staff choose products with their options. Pass the same `onAdd` function on each render, or else all product
 * cards are rendered again.
 */
export function useOptions(onAdd: (line: CartLine) => void): Options {
  const { invoke } = useIpc();
  // The products whose options staff must still choose. If two are tapped quickly, their dialogs open one by one.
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
