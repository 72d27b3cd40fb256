import { useRequest } from '@renderer/lib';
import { IpcChannel } from '@shared/types/ipc.types';
import { useCallback, useMemo, useState } from 'react';

import { inOrder, useQuickEditStore } from './quick-edits';

const LIVE = { reloadOn: ['menu:updated'] } as const;

/**
 * Loads the categories, and the products of the selected one. Both are in the order that staff have dragged them to.
 */
export function useMenu() {
  const categories = useRequest(IpcChannel.MENU_GET_CATEGORIES, [], LIVE);
  // Undefined: the page selects the first category by itself. Null: staff must choose one, because the selected one was
  // deleted.
  const [selectedId, setSelectedId] = useState<number | null>();
  const products = useRequest(IpcChannel.MENU_GET_PRODUCTS, selectedId ? [selectedId] : null, LIVE);
  const { reload: reloadCategories } = categories;
  const { reload: reloadProducts } = products;
  const categoryOrder = useQuickEditStore((edits) => edits.categoryOrder);
  const productOrder = useQuickEditStore((edits) => edits.productOrders.get(selectedId ?? 0));

  const shownCategories = useMemo(
    () => inOrder(categories.data ?? [], categoryOrder),
    [categories.data, categoryOrder],
  );
  const shownProducts = useMemo(() => inOrder(products.data ?? [], productOrder), [products.data, productOrder]);
  if (selectedId === undefined && shownCategories[0]) setSelectedId(shownCategories[0].id);

  const reload = useCallback(async () => {
    setSelectedId((id) => id ?? undefined);
    await Promise.all([reloadCategories(), reloadProducts()]);
  }, [reloadCategories, reloadProducts]);

  return {
    categories: shownCategories,
    categoriesRequest: categories,
    selectedCategory: shownCategories.find(({ id }) => id === selectedId),
    selectCategory: setSelectedId,
    products: shownProducts,
    productsRequest: products,
    reload,
    /** Call this after the selected category was deleted. No other category is selected until staff choose one. */
    reloadWithoutSelection: useCallback(async () => {
      setSelectedId(null);
      await reloadCategories();
    }, [reloadCategories]),
  };
}

export type MenuData = ReturnType<typeof useMenu>;
