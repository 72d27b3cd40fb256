import { SearchInput } from '@renderer/ui';
import type { InventoryProduct } from '@shared/channels/stock';
import { type ReactNode, useId, useState } from 'react';

const MOST_RESULTS = 5;

interface ProductSearchProps {
  label: string;
  placeholder: string;
  products: readonly InventoryProduct[];
  isFound: (product: InventoryProduct, search: string) => boolean;
  /** Shown beside a found product's name, such as its cost. */
  details: (product: InventoryProduct) => ReactNode;
  /** Shown if nothing is found: tells where staff can create the missing product. */
  missing?: string;
  onChoose: (product: InventoryProduct) => void;
}

/** A search field to choose products one after the other: staff type a part of the name and press Enter. */
export function ProductSearch({
  label,
  placeholder,
  products,
  isFound,
  details,
  missing,
  onChoose,
}: ProductSearchProps) {
  const id = useId();
  const [search, setSearch] = useState('');
  const found = search.trim() ? products.filter((product) => isFound(product, search)).slice(0, MOST_RESULTS) : [];

  function choose(product: InventoryProduct) {
    setSearch('');
    onChoose(product);
  }

  return (
    <div>
      <label className="text-sm font-semibold" htmlFor={id}>
        {label}
      </label>
      <SearchInput
        id={id}
        label={label}
        placeholder={placeholder}
        value={search}
        onChange={setSearch}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || !search.trim()) return;
          event.preventDefault(); // Enter chooses a product here, and must not also submit the form
          if (found[0]) choose(found[0]);
        }}
        className="mt-1.5"
      />
      {found.length === 0 && (search.trim() || products.length === 0) && (
        <p className="text-muted mt-2">Nenhum item encontrado. {missing}</p>
      )}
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
                <span className="text-muted flex flex-wrap gap-x-4 text-sm">{details(product)}</span>
              </button>
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
