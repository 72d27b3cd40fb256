import { ProductPicture } from '@renderer/components/Sale/ProductPicture';
import { formatCurrency } from '@renderer/lib';
import { moveFocus } from '@renderer/lib/arrow-keys';
import type { ProductSummary } from '@shared/channels/menu';
import { Plus } from 'lucide-react';
import { memo } from 'react';

interface ProductGridProps {
  products: ProductSummary[];
  /**
   * Pass the same function on each render. Otherwise, up to a thousand cards are rendered again after each key press.
   */
  onPick: (product: ProductSummary) => void;
}

export const ProductGrid = memo(function ProductGrid({ products, onPick }: ProductGridProps) {
  return (
    <ul
      aria-label="Produtos"
      data-tiles
      className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,15rem),1fr))] gap-2"
    >
      {products.map((product) => (
        <li key={product.id} className="[contain-intrinsic-size:auto_6.5rem] [content-visibility:auto]">
          <ProductCard product={product} onPick={onPick} />
        </li>
      ))}
    </ul>
  );
});

/** A product's description is only shown if the name has at most this many characters. */
const SHORT_NAME = 36;

const ProductCard = memo(function ProductCard({
  product,
  onPick,
}: Pick<ProductGridProps, 'onPick'> & { product: ProductSummary }) {
  const { name, description, price, imagePath } = product;
  return (
    <button
      type="button"
      data-tile
      onKeyDown={moveFocus}
      onClick={() => onPick(product)}
      className="border-line bg-surface hover:border-brand active:bg-brand/8 flex size-full min-h-24 gap-2.5 rounded-lg border p-2 text-left transition-colors select-none focus-visible:-outline-offset-3"
    >
      <ProductPicture imagePath={imagePath} className="size-13" />
      <span className="flex min-w-0 flex-1 flex-col">
        {/* Show the full name: two sizes of the same pizza may differ only in the last word. */}
        <span className="leading-5 font-semibold wrap-break-word">{name}</span>
        {description && name.length <= SHORT_NAME && (
          <span className="text-muted line-clamp-1 text-sm">{description}</span>
        )}
        <span className="text-brand mt-auto flex items-center justify-between gap-2 pt-1 text-lg font-bold">
          {formatCurrency(price)}
          <Plus aria-hidden className="size-5 shrink-0" />
        </span>
      </span>
    </button>
  );
});
