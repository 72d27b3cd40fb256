import { findProducts } from '@renderer/components/Sale/find-products';
import { cn } from '@renderer/lib';
import { EmptyState, IconButton, SearchInput } from '@renderer/ui';
import type { ProductSummary } from '@shared/channels/menu';
import { ArrowLeft, PackageSearch } from 'lucide-react';
import { type KeyboardEvent, type RefObject, useDeferredValue, useEffect, useMemo, useRef, useState } from 'react';

import type { Catalog } from '../catalog';
import { ProductGrid } from './ProductGrid';

interface ProductPickerProps {
  catalog: Catalog;
  title: string;
  subtitle: string;
  search: string;
  onSearch: (search: string) => void;
  searchField: RefObject<HTMLInputElement | null>;
  onPick: (product: ProductSummary) => unknown;
  onLeave: () => void;
}

export function ProductPicker({
  catalog: { categories, products },
  title,
  subtitle,
  search,
  onSearch,
  searchField,
  onPick,
  onLeave,
}: ProductPickerProps) {
  const [categoryId, setCategoryId] = useState(categories[0]?.id ?? null);
  const isSearching = search.trim() !== '';
  const drawnSearch = useDeferredValue(search);
  const shown = useMemo(() => findProducts(products, drawnSearch, categoryId), [products, drawnSearch, categoryId]);
  const cards = useRef<HTMLDivElement>(null);

  // Focus the search field at the start, and again when the focused product card disappears because the search changed.
  useEffect(() => focusUnlessPhone(searchField.current), [searchField]);
  useEffect(() => {
    if (document.activeElement === document.body) focusUnlessPhone(searchField.current);
  }, [shown, searchField]);

  function onSearchKey(event: KeyboardEvent) {
    if (event.key === 'ArrowDown') {
      event.preventDefault();
      cards.current?.querySelector('button')?.focus();
    }
    const [first] =
      event.key === 'Enter' && !event.ctrlKey && isSearching ? findProducts(products, search, categoryId) : [];
    if (first) onPick(first);
  }

  return (
    <>
      <header className="flex flex-wrap items-center gap-x-3 gap-y-2">
        <IconButton icon={ArrowLeft} label="Voltar (Esc)" onClick={onLeave} />
        <div className="min-w-0 flex-1">
          <h1 className="truncate text-xl font-bold">{title}</h1>
          <p className="text-muted text-sm">{subtitle}</p>
        </div>
        <div className="w-full sm:w-80">
          <SearchInput
            ref={searchField}
            label="Buscar produto... (Ctrl+F)"
            value={search}
            onChange={onSearch}
            onKeyDown={onSearchKey}
            // Select the old text, so that typing starts a new search.
            onFocus={(event) => event.target.select()}
          />
        </div>
      </header>

      <nav aria-label="Categorias" className="flex shrink-0 gap-1.5 overflow-x-auto sm:max-h-45 sm:flex-wrap">
        {categories.map(({ id, name }) => (
          <button
            key={id}
            type="button"
            aria-pressed={id === categoryId && !isSearching}
            onClick={() => {
              setCategoryId(id);
              onSearch('');
            }}
            className={cn(
              'border-line-strong bg-surface hover:bg-sunken h-11 shrink-0 rounded-full border px-2.5 font-semibold sm:h-10 sm:text-sm whitespace-nowrap transition-colors select-none focus-visible:-outline-offset-3',
              id === categoryId && !isSearching && 'border-brand bg-brand text-on-brand hover:bg-brand-strong',
            )}
          >
            {name}
          </button>
        ))}
      </nav>

      <div ref={cards} className="min-h-0 flex-1 overflow-y-auto">
        {shown.length > 0 ? (
          <ProductGrid products={shown} onPick={onPick} />
        ) : (
          <EmptyState
            icon={PackageSearch}
            title="Nenhum produto encontrado"
            description={
              isSearching ? `Nada no cardápio se chama "${search}".` : 'Esta categoria não tem produtos à venda.'
            }
          />
        )}
      </div>
    </>
  );
}

/** Focuses the field, except on phones: their keyboard would open and cover the products. */
function focusUnlessPhone(field: HTMLInputElement | null): void {
  if (matchMedia('(min-width: 48rem)').matches) field?.focus();
}
