import { repeatChange } from '@renderer/components/Orders/change-notice';
import { PaymentModal, type CloseBillResult } from '@renderer/components/Orders/PaymentModal';
import { addLine, type CartLine } from '@renderer/components/Sale/cart';
import { useOptions } from '@renderer/components/Sale/useOptions';
import { cn, formatCurrency, orReason, useIpc } from '@renderer/lib';
import { markAsMoved } from '@renderer/lib/stray-press';
import { Button, ErrorState, LoadingScreen, toast, usePending } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Customer } from '@shared/types/records';
import { lineTotal } from '@shared/utils/order-totals';
import { ShoppingCart } from 'lucide-react';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useLocation, useNavigate } from 'react-router';

import { type Catalog, useCatalog } from './catalog';
import { CartPanel } from './components/CartPanel';
import { ProductPicker } from './components/ProductPicker';
import { atMenuPrices, finalizeRequest, startSale, totalsOf } from './sale';
import { useSale } from './useSale';
import { useSaleKeys } from './useSaleKeys';

export default function POSPage() {
  const { search, state } = useLocation();
  const { recovery = '' } = (state ?? {}) as { recovery?: number };
  const { catalog, failed, reload } = useCatalog();
  if (catalog) {
    const query = new URLSearchParams(search);
    return <CounterSale key={search + recovery} catalog={catalog} onRefused={reload} query={query} />;
  }
  return failed ? <ErrorState message="Erro ao carregar dados do PDV" onRetry={reload} /> : <LoadingScreen />;
}

interface CounterSaleProps {
  catalog: Catalog;
  /** Called when a sale is refused. Must reload the menu, because an outdated price may be the reason. */
  onRefused: () => unknown;
  query: URLSearchParams;
}

function CounterSale({ catalog, onRefused, query }: CounterSaleProps) {
  const { invoke, on } = useIpc();
  const navigate = useNavigate();
  const { sale: enteredSale, idOf, change, send, isLeft } = useSale(() => startSale(query));
  const sale = atMenuPrices(enteredSale, catalog.products);
  const [search, setSearch] = useState('');
  const [isPaying, setIsPaying] = useState(false);
  const [showsCart, setShowsCart] = useState(false);
  const cart = useRef<HTMLElement>(null);
  const searchField = useRef<HTMLInputElement>(null);
  const customerField = useRef<HTMLInputElement>(null);

  // Keep the chosen customer's data up to date, because the address may change while the sale is open.
  const customerId = sale.customer?.id;
  useEffect(() => {
    if (!customerId) return undefined;
    const showCustomer = (customer: Customer | null = null) =>
      change((last) => (last.customer?.id === customerId ? { customer } : {}));
    const read = () => void invoke(IpcChannel.CUSTOMERS_GET, customerId).then(showCustomer).catch(console.error);
    // Also read the customer now, because a recovered sale may contain old customer data.
    read();
    return on('customers:updated', ({ id }) => {
      if (id === customerId) read();
    });
  }, [on, invoke, change, customerId]);

  const { subtotal, deliveryFee, total } = totalsOf(sale, catalog.deliveryFee);
  const leave = () => void navigate(query.get('origin') || '/orders', { state: { comesFrom: '/pos' } });

  const add = useCallback(
    (line: CartLine) => {
      if (!change(({ lines }) => ({ lines: addLine(lines, line) }))) return;
      toast.success(`${line.productName} adicionado`, { id: 'added', duration: 1500 });
      setSearch('');
    },
    [change],
  );
  const { pick, dialog } = useOptions(add);

  async function sell(payment?: CloseBillResult) {
    const request = finalizeRequest(sale, catalog.deliveryFee, payment);
    const stableData = { ...enteredSale, customer: [customerId, request.order.addressSnapshot], payment };
    const order = { ...request.order, requestId: idOf(stableData) };
    const answer = invoke(IpcChannel.POS_FINALIZE, { ...request, order, billTotal: order.total });
    if (!(await send(orReason(answer, 'Erro ao processar pedido')))) return onRefused();
    toast.success('Pedido enviado com sucesso!', repeatChange(payment, request.order.total));
    if (!isLeft()) leave();
  }

  const [sending, finish] = usePending(() => {
    if (sale.lines.length === 0) return toast.invalid('Carrinho vazio');
    if (sale.orderType === 'delivery' && !sale.customer) {
      customerField.current?.focus();
      return toast.invalid('Selecione ou cadastre o cliente para entrega');
    }
    return sale.orderType === 'table' ? sell() : setIsPaying(true);
  });

  useSaleKeys({ search: () => searchField.current?.select(), finish, leave });

  return (
    <div className="flex h-full min-h-0 gap-4">
      <section className={cn('flex min-w-0 flex-1 flex-col gap-3', showsCart && 'max-lg:hidden')}>
        <ProductPicker
          catalog={catalog}
          title={sale.orderType === 'table' ? `Mesa ${sale.tableNumber} – Novo Pedido` : 'Novo Pedido'}
          subtitle={sale.orderType === 'table' ? 'Pedido vinculado à mesa' : 'Balcão'}
          search={search}
          onSearch={setSearch}
          searchField={searchField}
          onPick={pick}
          onLeave={leave}
        />
        <Button
          variant="success"
          size="lg"
          icon={ShoppingCart}
          onClick={() => {
            setShowsCart(true);
            markAsMoved(cart.current);
          }}
          className="px-3 max-sm:text-base lg:hidden"
        >
          Ver Carrinho • {formatCurrency(total)}
        </Button>
      </section>
      <aside
        ref={cart}
        aria-label="Carrinho"
        className={cn(
          'border-line bg-surface flex min-w-0 scroll-pb-32 flex-col overflow-y-auto rounded-lg border max-lg:flex-1 lg:w-100',
          !showsCart && 'max-lg:hidden',
        )}
      >
        <CartPanel
          sale={sale}
          restaurantFee={catalog.deliveryFee}
          onChange={(changes) => change(() => changes)}
          customerField={customerField}
          onFinish={finish}
          finishing={sending}
          onShowProducts={() => setShowsCart(false)}
        />
      </aside>

      {dialog}
      {isPaying && (
        <PaymentModal
          mode="receive"
          orderType={sale.orderType}
          deliveryFee={deliveryFee}
          serviceFeePercent={catalog.serviceFeePercent}
          bill={{
            number: sale.orderType === 'delivery' ? 'Entrega' : 'Retirada',
            orders: [{ items: sale.lines.map((line) => ({ ...line, amount: lineTotal(line) })) }],
            totalAmount: subtotal,
            discount: sale.discount,
            // For pickups, preselect "paid": most of these customers are at the counter and pay now.
            paymentStatus: sale.orderType === 'pickup' ? 'paid' : 'pending',
          }}
          onConfirm={sell}
          onClose={() => setIsPaying(false)}
        />
      )}
    </div>
  );
}
