/*
 * Lets a waiter browse the menu by category, search it and add dishes to a table's cart. The cart
 * lives in the shared store of `./carts`, looked up by table number, while the chosen category and
 * the search text are local state. One category is shown at a time and the search filters only
 * that one; if it finds nothing there, `FoundElsewhere` offers the other categories that have a
 * match. Adding a dish changes the store, and the quantities on the cards and the total on the
 * cart button are derived from it.
 */
import { formatMoney } from '@shared/utils/money';
import { linesTotal } from '@shared/utils/order-totals';
import { mentions } from '@shared/utils/search';
import type { MenuCategory, MenuProduct } from '@shared/waiter-api';
import { ShoppingBag } from 'lucide-react';
import { useState } from 'react';

import { addToCart, cartOf, useCarts } from './carts';
import { CartView } from './components/CartView';
import { Header } from './components/Header';
import { ProductCard } from './components/ProductCard';
import { Loading } from './components/Spinner';
import { cartPath, go, returnTo, tablePath } from './navigation';
import { notify } from './notices';
import { useAnswer } from './useAnswer';

interface WaiterMenuPageProps {
  tableNumber: number;
  /**
   * Comes from the parent and isn't the only way to the cart: an order that is being sent shows it
   * as well.
   */
  isCartOpen: boolean;
}

/** The page where a waiter takes an order: the menu, or the cart if that is open. */
export function WaiterMenuPage({ tableNumber, isCartOpen }: WaiterMenuPageProps) {
  // The empty default lets the code below treat a menu that hasn't arrived like one without
  // categories.
  const { answer: menu = [], loading } = useAnswer('GET /menu');
  // Holds the id instead of the category itself, so that a newly loaded menu supplies the current
  // dishes and prices.
  const [chosenId, chooseCategory] = useState<number>();
  const [search, setSearch] = useState('');
  // Undefined if the table has no cart. This and the other hooks must stay above the early return
  // below, since React needs the same hooks on each render. It also means that the category and
  // search text survive while the cart is shown in place of the menu.
  const cart = useCarts(cartOf(tableNumber));
  // While the order is being sent, no dish can be added, so the cart is shown instead of the menu.
  if (isCartOpen || cart?.state === 'sending') return <CartView tableNumber={tableNumber} cart={cart} />;

  const lines = cart?.lines ?? [];
  // Falls back to the first category before a choice is made, and also if the chosen one is no
  // longer on the menu. With an empty menu it is undefined, so no dishes are listed.
  const chosen = menu.find(({ id }) => id === chosenId) ?? menu[0];
  const found = chosen ? productsFound(chosen, search) : [];

  return (
    <div className="flex h-full flex-col">
      <Header title={`Novo Pedido — Mesa ${tableNumber}`} onBack={() => returnTo(tablePath(tableNumber))} />
      <div className="bg-surface border-line shrink-0 border-b pt-2">
        <input
          type="search"
          aria-label="Buscar no cardápio"
          placeholder="Buscar no cardápio..."
          autoComplete="off"
          value={search}
          onChange={({ target }) => setSearch(target.value)}
          className="border-line-strong bg-canvas placeholder:text-muted mx-3 h-12 w-[calc(100%-1.5rem)] rounded-lg border px-4"
        />
        <nav aria-label="Categorias" className="flex [scrollbar-width:none] gap-2 overflow-x-auto px-3 py-2">
          {menu.map(({ id, name }) => (
            <CategoryButton key={id} isChosen={id === chosen?.id} onPress={() => chooseCategory(id)}>
              {name}
            </CategoryButton>
          ))}
        </nav>
      </div>

      <main className="min-h-0 flex-1 overflow-y-auto p-3">
        {menu.length === 0 && loading && <Loading />}
        <ul className="space-y-2">
          {found.map((product) => (
            <ProductCard
              key={product.id}
              product={product}
              quantity={lines.find(({ productId }) => productId === product.id)?.quantity ?? 0}
              onAdd={() => {
                // Must run before the dish is added. A group with `minSelections` 1 and prices 3
                // and 5 blocks the dish; if one item cost 0, the dish would pass, because the
                // waiter's order could go without a paid choice. A required group without any
                // items blocks it too, since `every` is true for an empty list.
                if (needsPaidOption(product))
                  return notify.error(`Peça ao caixa para lançar ${product.name}: há opções para escolher.`);
                addToCart(tableNumber, product);
                notify.success(`${product.name} adicionado!`, { durationMs: 1000 });
              }}
            />
          ))}
        </ul>
        {search && found.length === 0 && (
          <FoundElsewhere
            categories={menu.filter((category) => productsFound(category, search).length > 0)}
            onChoose={chooseCategory}
          />
        )}
      </main>

      {lines.length > 0 && (
        <button
          type="button"
          onClick={() => go(cartPath(tableNumber))}
          className="bg-brand text-on-brand active:bg-brand-strong m-3 flex h-15 shrink-0 items-center gap-3 rounded-xl px-5 text-lg font-bold"
        >
          <ShoppingBag aria-hidden className="size-6" />
          {lines.reduce((sum, { quantity }) => sum + quantity, 0)}
          <span className="flex-1 text-left">Ver Sacola</span>
          {formatMoney(linesTotal(lines))}
        </button>
      )}
    </div>
  );
}

/**
 * True if the dish can't be ordered without an option that costs extra. Waiters can't choose options on this page, so
 * the dish would be sold too cheaply.
 */
const needsPaidOption = ({ extraGroups }: MenuProduct) =>
  extraGroups.some(({ minSelections, items }) => minSelections > 0 && items.every(({ price }) => price > 0));

/**
 * Used for the chosen category and again for each category when that one has no match, so both
 * lists follow the same idea of a match.
 */
const productsFound = ({ products }: MenuCategory, search: string) =>
  products.filter(({ name }) => mentions(name, search));

interface CategoryButtonProps {
  /**
   * Left out in `FoundElsewhere`, where the buttons are plain shortcuts. Without a value there is
   * no `aria-pressed`, so they aren't announced as toggles.
   */
  isChosen?: boolean;
  onPress: () => void;
  children: string;
}

/**
 * The highlight is styled through `aria-pressed`, so what is seen and what is announced can't
 * differ.
 */
const CategoryButton = ({ isChosen, onPress, children }: CategoryButtonProps) => (
  <button
    type="button"
    aria-pressed={isChosen}
    onClick={onPress}
    className="border-line-strong aria-pressed:border-brand aria-pressed:bg-brand aria-pressed:text-on-brand h-12 shrink-0 rounded-full border px-5 font-semibold"
  >
    {children}
  </button>
);

/** Shown when the chosen category has no dish that matches the search: lists the other categories that have one. */
function FoundElsewhere({ categories, onChoose }: { categories: MenuCategory[]; onChoose: (id: number) => void }) {
  // An empty `categories` means that no dish on the whole menu matches, hence the other message.
  // Choosing a category keeps the search text, so its matching dishes appear at once.
  return (
    <div className="py-8 text-center">
      <p className="mb-4 text-lg font-semibold">
        {categories.length > 0 ? 'Nada com esse nome nesta categoria. Veja em:' : 'Nenhum produto com esse nome.'}
      </p>
      <div className="flex flex-wrap justify-center gap-2">
        {categories.map(({ id, name }) => (
          <CategoryButton key={id} onPress={() => onChoose(id)}>
            {name}
          </CategoryButton>
        ))}
      </div>
    </div>
  );
}
