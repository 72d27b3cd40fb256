import { SearchInput } from '@renderer/ui';
import type { InventoryProduct } from '@shared/channels/stock';
import { formatDecimal } from '@shared/utils/stock';
import { useState } from 'react';

import { isFound } from '../inventory-filters';

const MOST_RESULTS = 5;

interface ProductSearchProps {
  products: readonly InventoryProduct[];
  onChoose: (product: InventoryProduct) => void;
}

/** Adds products to an order one after the other, by a part of their name and Enter. */
export function ProductSearch({ products, onChoose }: ProductSearchProps) {
  const [search, setSearch] = useState('');
  const found = search.trim() ? products.filter((product) => isFound(product, search)).slice(0, MOST_RESULTS) : [];

  function choose(product: InventoryProduct) {
    setSearch('');
    onChoose(product);
  }

  return (
    <div>
      <label className="text-sm font-semibold" htmlFor="product-search">
        Adicionar Insumo / Produto
      </label>
      <SearchInput
        id="product-search"
        label="Adicionar Insumo / Produto"
        placeholder="Pesquise por nome ou código para adicionar..."
        value={search}
        onChange={setSearch}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || !search.trim()) return;
          // Not the whole order.
          event.preventDefault();
          if (found[0]) choose(found[0]);
        }}
        className="mt-1.5"
      />
      {found.length > 0 && (
        <ul className="border-line mt-2 overflow-hidden rounded-lg border">
          {found.map((product) => (
            <li key={product.id} className="border-line border-b last:border-b-0">
              <button
                type="button"
                onClick={() => choose(product)}
                className="hover:bg-sunken flex min-h-12 w-full flex-wrap items-center gap-x-4 px-4 py-2 text-left focus-visible:-outline-offset-3"
              >
                <span className="min-w-0 flex-1 font-semibold">{product.name}</span>
                <span className="text-muted text-sm">Cod: {product.externalCode || 'N/A'}</span>
                <span className="text-muted text-sm">
                  Estoque: {formatDecimal(product.stockQuantity)} {product.stockUnit}
                </span>
              </button>
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
