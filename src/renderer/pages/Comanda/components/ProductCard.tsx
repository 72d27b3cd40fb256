/*
 * Draws one dish of the menu with its price and a button that adds it. The card keeps no state of
 * its own: the badge over the button shows the `quantity` the parent passes in, so a press shows
 * up here only when the parent renders again with a new number.
 */
import { resolveImageUrl } from '@renderer/lib/image-url';
import { formatMoney } from '@shared/utils/money';
import type { MenuProduct } from '@shared/waiter-api';
import { Plus } from 'lucide-react';

interface ProductCardProps {
  product: MenuProduct;
  /** How many of the dish are in the cart already. */
  quantity: number;
  /**
   * Is handed straight to `onClick`, so at run time it also receives the click event, which this
   * type doesn't mention.
   */
  onAdd: () => void;
}

export function ProductCard({ product, quantity, onAdd }: ProductCardProps) {
  const { name, description, price, imagePath } = product;
  // The root is an `li`, so the parent has to be a list. Without a picture or description the card
  // simply leaves that part out, and without a picture the text moves to the left edge.
  return (
    <li className="bg-surface border-line flex items-center gap-3 rounded-xl border p-2.5">
      {imagePath && (
        <img
          src={resolveImageUrl(imagePath)}
          alt=""
          loading="lazy"
          // On a weak network, pictures must not delay orders.
          fetchPriority="low"
          className="bg-sunken size-16 shrink-0 rounded-lg object-cover"
        />
      )}
      <div className="min-w-0 flex-1 pl-1">
        <h2 className="leading-snug font-semibold">{name}</h2>
        {description && <p className="text-muted line-clamp-2 text-sm">{description}</p>}
        <p className="text-brand font-bold">{formatMoney(price)}</p>
      </div>
      <div className="relative shrink-0">
        <button
          type="button"
          aria-label={`Adicionar ${name}`}
          onClick={onAdd}
          className="bg-brand text-on-brand active:bg-brand-strong flex size-14 items-center justify-center rounded-xl"
        >
          <Plus aria-hidden className="size-7" />
        </button>
        {quantity > 0 && (
          <span className="bg-amber text-on-amber pointer-events-none absolute -top-1.5 -right-1.5 flex h-6.5 min-w-6.5 items-center justify-center rounded-full px-1 text-sm font-bold">
            {quantity}
          </span>
        )}
      </div>
    </li>
  );
}
