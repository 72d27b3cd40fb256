import { Autocomplete } from '@base-ui/react/autocomplete';
import { cn } from '@renderer/lib/cn';
import { formatCurrency, formatPhone } from '@renderer/lib/format';
import { MANAGEMENT_PAGES, useMayManage } from '@renderer/lib/useMayManage';
import { useRequest } from '@renderer/lib/useRequest';
import { Dialog } from '@renderer/ui';
import { CONTROL, LIST_ITEM } from '@renderer/ui/styles';
import { IpcChannel } from '@shared/types/ipc.types';
import { ACTIVE_STATUSES } from '@shared/utils/order-flow';
import { mentions } from '@shared/utils/search';
import {
  ClipboardList,
  LayoutDashboard,
  type LucideIcon,
  Search,
  Settings,
  ShoppingCart,
  UserRound,
  UtensilsCrossed,
} from 'lucide-react';
import { type ReactNode, useDeferredValue, useState } from 'react';
import { useNavigate } from 'react-router';

interface Result {
  id: string;
  type: 'page' | 'order' | 'customer' | 'product';
  title: string;
  subtitle?: string;
  icon: LucideIcon;
  href: string;
}

const PAGES: Result[] = [
  { id: 'home', type: 'page', title: 'Dashboard', icon: LayoutDashboard, href: '/' },
  { id: 'orders', type: 'page', title: 'Pedidos (Kanban)', icon: ClipboardList, href: '/orders' },
  { id: 'pos', type: 'page', title: 'Ponto de Venda (POS)', icon: ShoppingCart, href: '/pos' },
  { id: 'settings', type: 'page', title: 'Configurações', icon: Settings, href: '/settings' },
];

const TYPES = { page: 'página', order: 'pedido', customer: 'cliente', product: 'produto' };

const MAX_RESULTS_PER_TYPE = 6;
const HINT = 'Buscar pedidos, clientes, produtos ou páginas... (Ctrl+K)';

interface GlobalSearchProps {
  isOpen: boolean;
  onClose: () => void;
}

/** A search dialog (Ctrl+K) that finds pages, orders, customers and products, and opens the chosen one. */
export function GlobalSearch({ isOpen, onClose }: GlobalSearchProps) {
  // The dialog is mounted anew each time, so that its search field is empty.
  return isOpen && <Palette onClose={onClose} />;
}

function Palette({ onClose }: { onClose: () => void }) {
  const [query, setQuery] = useState('');
  const { results, searching } = useResults(query);
  const navigate = useNavigate();

  function open({ href }: Result) {
    onClose();
    void navigate(href);
  }

  return (
    <Dialog
      title="Buscar"
      onClose={onClose}
      footer={
        <div className="text-muted flex w-full flex-wrap items-center gap-x-4 gap-y-1 text-sm">
          <Hint keys="↑↓">Navegar</Hint>
          <Hint keys="ENTER">Selecionar</Hint>
          <Hint keys="ESC">Fechar</Hint>
          <span className="ml-auto font-semibold max-sm:hidden">ZarnFood Engine</span>
        </div>
      }
    >
      <Autocomplete.Root
        inline
        open
        mode="none"
        autoHighlight="always"
        keepHighlight
        items={results}
        itemToStringValue={({ title }) => title}
        value={query}
        // When a result is chosen, the library would write its title into the search field: ignore that change.
        onValueChange={(typed, { reason }) => reason !== 'item-press' && setQuery(typed)}
      >
        <div className="relative">
          <Search aria-hidden className="text-muted absolute top-1/2 left-4 size-5 -translate-y-1/2" />
          <Autocomplete.Input
            aria-label={HINT}
            placeholder={HINT}
            className={cn(CONTROL, 'h-14 pl-12 text-ellipsis')}
          />
        </div>
        {/* A fixed height, so that the dialog doesn't change its size with the number of results. */}
        <div className="mt-3 h-80 overflow-y-auto">
          <Autocomplete.Empty className="text-muted not-empty:py-12 not-empty:text-center">
            {searching ? 'Buscando…' : `Nenhum resultado encontrado para "${query}"`}
          </Autocomplete.Empty>
          <Autocomplete.List aria-label="Resultados" className="flex flex-col gap-1">
            {(result: Result) => (
              <Autocomplete.Item
                key={result.id}
                value={result}
                onClick={() => open(result)}
                className={cn(LIST_ITEM, 'min-h-13 data-highlighted:bg-brand data-highlighted:text-on-brand')}
              >
                <result.icon aria-hidden className="size-5 shrink-0" />
                <span className="min-w-0 flex-1">
                  <span className="block truncate font-semibold">{result.title}</span>
                  {result.subtitle && <span className="block truncate text-sm">{result.subtitle}</span>}
                </span>
                <span className="text-sm">{TYPES[result.type]}</span>
              </Autocomplete.Item>
            )}
          </Autocomplete.List>
        </div>
      </Autocomplete.Root>
    </Dialog>
  );
}

const Hint = ({ keys, children }: { keys: string; children: ReactNode }) => (
  <span className="flex items-center gap-1.5">
    <kbd className="border-line-strong rounded-sm border px-1.5 font-mono text-xs">{keys}</kbd>
    {children}
  </span>
);

function useResults(typed: string): { results: Result[]; searching: boolean } {
  const query = useDeferredValue(typed.trim());
  // If the user types an order as the screens show it, such as "Pedido #12", search only for the number.
  const order = query.replace(/^(pedido)?\s*#?(?=\d)/i, '');
  // Only active orders: a result opens the order board, which doesn't show delivered ones.
  const orders = useRequest(
    IpcChannel.ORDERS_LIST,
    query ? [{ search: order, status: [...ACTIVE_STATUSES], limit: MAX_RESULTS_PER_TYPE }] : null,
  );
  const customers = useRequest(
    IpcChannel.CUSTOMERS_LIST,
    query ? [{ search: query, limit: MAX_RESULTS_PER_TYPE }] : null,
  );
  const products = useRequest(IpcChannel.MENU_GET_PRODUCTS, query ? [] : null);
  const mayManage = useMayManage();
  const mayOpen = ({ href }: Result) => mayManage || !MANAGEMENT_PAGES.some((page) => href.startsWith(page));
  if (!query) return { results: PAGES.filter(mayOpen), searching: false };

  const results: Result[] = [
    ...(orders.data ?? []).map(({ id, customer, externalCustomerName, total }) => ({
      id: `order-${id}`,
      type: 'order' as const,
      title: [`Pedido #${id}`, customer?.name || externalCustomerName].filter(Boolean).join(' • '),
      subtitle: formatCurrency(total),
      icon: ClipboardList,
      href: `/orders?search=${id}`,
    })),
    ...(customers.data?.data ?? []).map(({ id, name, phone }) => ({
      id: `customer-${id}`,
      type: 'customer' as const,
      title: name || formatPhone(phone),
      subtitle: formatPhone(phone),
      icon: UserRound,
      href: `/customers?search=${encodeURIComponent(phone)}`,
    })),
    ...(products.data ?? [])
      .filter(({ name }) => mentions(name, query))
      .slice(0, MAX_RESULTS_PER_TYPE)
      .map(({ id, categoryId, name, price }) => ({
        id: `product-${id}`,
        type: 'product' as const,
        title: name,
        subtitle: formatCurrency(price),
        icon: UtensilsCrossed,
        href: `/menu?category=${categoryId}&product=${encodeURIComponent(name)}`,
      })),
  ];
  return { results: results.filter(mayOpen), searching: orders.loading || customers.loading || products.loading };
}
