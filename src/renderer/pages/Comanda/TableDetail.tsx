import { requestIds } from '@renderer/lib/request-ids';
import { markAsMoved } from '@renderer/lib/stray-press';
import { formatMoney } from '@shared/utils/money';
import { Plus, SearchX, Sparkles, UtensilsCrossed } from 'lucide-react';
import { useLayoutEffect, useRef, useState } from 'react';

import { type Call, useWaiterApi } from './api';
import { Button } from './components/Button';
import { Empty } from './components/Empty';
import { Header } from './components/Header';
import { OrderCard } from './components/OrderCard';
import { type Payment, PaymentSheet } from './components/PaymentSheet';
import { Loading } from './components/Spinner';
import { DASHBOARD, go, menuPath, returnTo } from './navigation';
import { notify } from './notices';
import { useAnswer } from './useAnswer';

export function WaiterTableDetailPage({ tableNumber }: { tableNumber: number }) {
  const { answer: table, refusal, reload } = useAnswer('GET /tables/:number', { of: tableNumber });
  // Loads the menu in advance, because the next page needs it and the network may be slow.
  useAnswer('GET /menu');
  const { request, loading: sending } = useWaiterApi();
  const [isPaying, setPaying] = useState(false);
  // A payment that is sent again keeps its id, so that it is recorded only once.
  const [requestIdOf] = useState(requestIds);
  // Shows the newest order first.
  const orders = [...(table?.orders ?? [])].reverse();
  const list = useRef<HTMLElement>(null);
  // Close the payment dialog if the bill has been paid meanwhile, for example at the counter.
  if (isPaying && orders.length === 0) setPaying(false);
  const isCleaning = table?.status === 'cleaning';
  const cards = [isCleaning, ...orders.map(({ id }) => id)].join();
  // When a card appears or disappears, the other cards move, so presses are ignored for a moment.
  useLayoutEffect(() => markAsMoved(list.current), [cards]);

  async function send(call: Call, of: number, done: string) {
    try {
      await request(call, { of });
      notify.success(done);
    } catch (error) {
      notify.error(error);
    }
    // Reloads after a refusal, too: a colleague may have served the order or released the table already.
    await reload();
  }

  function addOrder() {
    // This is only a warning: the waiter can enter the order while a colleague opens the register.
    if (table?.isRegisterClosed) notify.error('O caixa está fechado. Peça para abrir.');
    go(
      menuPath(tableNumber),
      orders.map(({ id }) => id),
    );
  }

  async function openPayment() {
    setPaying(true);
    // The guests may have ordered more since the page was loaded.
    await reload();
  }

  async function closeBill(payment: Payment, change: number) {
    // Include the order ids in the request id. Otherwise, the next guests' payment of the same amount would be ignored
    // as a repetition.
    const requestId = requestIdOf({ payment, orders: orders.map(({ id }) => id) });
    try {
      await request('POST /tables/:number/close-bill', {
        of: tableNumber,
        body: { ...payment, requestId },
      });
      if (change > 0) notify.success(`Conta fechada! Troco: ${formatMoney(change)}`, { durationMs: 15_000 });
      else notify.success('Conta fechada com sucesso!');
      setPaying(false);
      returnTo(DASHBOARD);
    } catch (error) {
      notify.error(error);
      await reload();
    }
  }

  if (!table) {
    return (
      <>
        <Header title={`Mesa ${tableNumber}`} onBack={() => returnTo(DASHBOARD)} />
        {refusal ? <Empty icon={SearchX} title={refusal} /> : <Loading />}
      </>
    );
  }
  return (
    <div className="flex h-full flex-col">
      <Header
        title={`Mesa ${tableNumber}`}
        onBack={() => returnTo(DASHBOARD)}
        status={<Status isCleaning={isCleaning} isOccupied={orders.length > 0} />}
      >
        {orders.length > 0 && (
          <p className="bg-sunken mr-2 rounded-full px-4 py-2 text-lg font-bold">{formatMoney(table.totalAmount)}</p>
        )}
      </Header>

      <main ref={list} className="min-h-0 flex-1 space-y-3 overflow-y-auto p-3">
        {isCleaning && (
          <section className="tint-status-confirmed tinted rounded-xl border p-4 text-center">
            <h2 className="text-lg font-bold">Mesa em Limpeza</h2>
            <p className="mb-4">Aguardando higienização</p>
            <Button
              look="main"
              icon={Sparkles}
              onPress={() => send('POST /tables/:number/release', tableNumber, 'Mesa liberada!')}
            >
              LIBERAR PARA USO
            </Button>
          </section>
        )}
        {orders.map((order) => (
          <OrderCard
            key={order.id}
            order={order}
            onServe={() => send('POST /orders/:id/serve', order.id, 'Pedido marcado como entregue!')}
          />
        ))}
        {orders.length === 0 && !isCleaning && (
          <Empty icon={UtensilsCrossed} title="Nenhum pedido" text="Mesa pronta para novos clientes" />
        )}
      </main>

      <footer className="bg-surface border-line grid shrink-0 grid-cols-2 gap-3 border-t p-3">
        <Button disabled={orders.length === 0 || sending} onPress={() => void openPayment()}>
          Fechar Conta
        </Button>
        <Button look="main" icon={Plus} onPress={addOrder}>
          Adicionar
        </Button>
      </footer>

      {isPaying && <PaymentSheet table={{ ...table, orders }} onConfirm={closeBill} onClose={() => setPaying(false)} />}
    </div>
  );
}

function Status({ isCleaning, isOccupied }: { isCleaning: boolean; isOccupied: boolean }) {
  const [text, colour] = isCleaning
    ? ['Em Limpeza', 'text-status-confirmed']
    : isOccupied
      ? ['Ocupada', 'text-danger']
      : ['Disponível', 'text-success'];
  return <p className={`text-sm font-semibold ${colour}`}>{text}</p>;
}
