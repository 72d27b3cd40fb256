/*
 * Loads the products of the menu, filters them in memory by the typed text and hands the chosen
 * one to the parent. The keyboard path starts in the search field, which takes the focus: Enter
 * picks the first match, the down arrow moves into the list, and from there `moveFocus` handles
 * the keys. Choosing a product neither closes the picker nor clears the search; that is left to
 * `onSelect`.
 */
import { findProducts } from '@renderer/components/Sale/find-products';
import { ProductPicture } from '@renderer/components/Sale/ProductPicture';
import { formatCurrency, useRequest } from '@renderer/lib';
import { moveFocus } from '@renderer/lib/arrow-keys';
import { takeFocus } from '@renderer/lib/take-focus';
import { EmptyState, IconButton, Loaded, SearchInput } from '@renderer/ui';
import type { ProductSummary } from '@shared/channels/menu';
import { IpcChannel } from '@shared/types/ipc.types';
import { PackageSearch, X } from 'lucide-react';
import { type KeyboardEvent, useRef, useState } from 'react';

interface ProductPickerProps {
  /**
   * The result is ignored, so the parent can also pass an async function.
   */
  onSelect: (product: ProductSummary) => unknown;
  onClose: () => void;
}

/** Searches for a product to add to the order. Enter adds the first one in the list. */
export function ProductPicker({ onSelect, onClose }: ProductPickerProps) {
  // Loads the products again when the menu changes, so that a picker left open doesn't offer old
  // prices.
  const products = useRequest(IpcChannel.MENU_GET_PRODUCTS, [], { reloadOn: ['menu:updated'] });
  const [search, setSearch] = useState('');
  // Null while there is no list on the screen, as during loading or when nothing matches.
  const list = useRef<HTMLUListElement>(null);
  // Worked out again on each render, so Enter picks from the same array that is drawn. Until the
  // products have loaded, it is given an empty array.
  const shown = findProducts(products.data ?? [], search);

  function onKeyDown(event: KeyboardEvent) {
    if (event.key === 'Escape') onClose();
    // Without the check of `search`, Enter in an empty or blank field would add whichever product
    // happens to be first.
    if (event.key === 'Enter' && search.trim() && shown[0]) onSelect(shown[0]);
    if (event.key !== 'ArrowDown') return;
    // Stops the browser's own handling of the arrow key in the field before the focus moves to the
    // first row.
    event.preventDefault();
    list.current?.querySelector('button')?.focus();
  }

  return (
    <div className="flex h-full flex-col">
      <header className="border-line space-y-2 border-b px-3 pt-2 pb-3">
        <div className="flex items-center justify-between">
          <h2 className="text-lg font-bold">Selecionar Produto</h2>
          <IconButton icon={X} label="Voltar ao pedido" onClick={onClose} />
        </div>
        <SearchInput
          ref={takeFocus}
          label="Buscar produto..."
          value={search}
          onChange={setSearch}
          onKeyDown={onKeyDown}
        />
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto">
        <Loaded request={products}>
          {() =>
            shown.length > 0 ? (
              <ul ref={list} data-tiles aria-label="Produtos">
                {shown.map((product) => (
                  <li key={product.id} className="[contain-intrinsic-size:auto_3.75rem] [content-visibility:auto]">
                    <ProductRow product={product} onSelect={onSelect} />
                  </li>
                ))}
              </ul>
            ) : (
              <EmptyState icon={PackageSearch} title="Nenhum produto encontrado" />
            )
          }
        </Loaded>
      </div>
    </div>
  );
}

/**
 * A row is a real button, so Enter and Space choose the focused product without extra code.
 */
function ProductRow({ product, onSelect }: Pick<ProductPickerProps, 'onSelect'> & { product: ProductSummary }) {
  const { name, price, imagePath } = product;
  return (
    <button
      type="button"
      data-tile
      onKeyDown={moveFocus}
      onClick={() => onSelect(product)}
      className="border-line hover:bg-sunken flex min-h-15 w-full items-center gap-3 border-b px-3 py-2 text-left focus-visible:-outline-offset-3"
    >
      <ProductPicture imagePath={imagePath} className="size-11" />
      <span className="min-w-0 flex-1 leading-5 font-semibold wrap-break-word">{name}</span>
      <span className="text-brand font-bold whitespace-nowrap">{formatCurrency(price)}</span>
    </button>
  );
}
