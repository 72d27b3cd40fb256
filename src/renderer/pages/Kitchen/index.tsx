import { useDarkTheme } from '@renderer/lib';
import { Button, EmptyState, Loaded, LoadingScreen, Notice } from '@renderer/ui';
import { ChefHat } from 'lucide-react';
import { useMemo, useRef, useState } from 'react';

import { cardId, cardsOf, waitOf } from './cards';
import { KitchenHeader } from './components/KitchenHeader';
import { KitchenOrderCard } from './components/KitchenOrderCard';
import { tenSecondsOf, useClock } from './useClock';
import { useKitchenOrders } from './useKitchenOrders';
import { useMovedCards } from './useMovedCards';
import { useStations } from './useStations';
import { useZoom } from './useZoom';

/**
 * The kitchen's board. Everything on it is large: cooks read it from three metres away and press it with wet fingers.
 */
export default function KitchenPage() {
  useDarkTheme();
  const [soundOn, setSoundOn] = useState(true);
  const [zoom, setZoom] = useZoom();
  const { stations, stationId, chooseStation, stationProducts } = useStations();
  const { request, active, cancelled, advance } = useKitchenOrders({ soundOn });
  const now = useClock(request.reload);
  const cardTime = tenSecondsOf(now);
  const orders = useMemo(() => cardsOf({ active, cancelled, stationProducts }), [active, cancelled, stationProducts]);
  const cards = useMemo(
    () => orders.map((order) => ({ order, ...waitOf(order, new Date(cardTime)) })),
    [orders, cardTime],
  );
  const grid = useRef<HTMLDivElement>(null);
  useMovedCards(
    grid,
    orders.map(({ id, status }) => `${id} ${status}`),
  );
  const late = cards.filter(({ order, urgency }) => !order.isCancelled && urgency === 'late');

  /** Scrolls to the order that has waited longest. It is the last one, because the newest orders come first. */
  function showLongestWaiting() {
    const oldest = late.at(-1);
    if (oldest) document.getElementById(cardId(oldest.order))?.scrollIntoView({ behavior: 'smooth', block: 'center' });
  }

  return (
    <div className="flex h-full flex-col">
      <KitchenHeader
        now={now}
        activeCount={active.length}
        lateCount={late.length}
        onShowLate={showLongestWaiting}
        stations={stations}
        stationId={stationId}
        onChooseStation={chooseStation}
        zoom={zoom}
        onZoom={setZoom}
        soundOn={soundOn}
        onSwitchSound={() => setSoundOn(!soundOn)}
      />
      <main className="min-h-0 flex-1 overflow-y-auto p-4">
        {request.error && request.data && (
          <Notice
            tone="danger"
            className="mb-4"
            title="Sem conexão com o sistema"
            // Reload the whole page, not only the orders: if the session has expired, this opens the sign-in page.
            action={<Button onClick={() => location.reload()}>Recarregar</Button>}
          >
            Pedidos novos não estão aparecendo aqui. Confira a rede e pergunte no caixa.
          </Notice>
        )}
        <Loaded request={request} skeleton={<LoadingScreen />}>
          {() =>
            cards.length === 0 ? (
              <EmptyState icon={ChefHat} title="Nenhum pedido na fila" description="Aguardando novos pedidos..." />
            ) : (
              <div
                ref={grid}
                className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,24rem),1fr))] items-start gap-4"
                style={{ zoom }}
              >
                {cards.map((card) => (
                  <KitchenOrderCard key={card.order.id} {...card} onAdvance={advance} />
                ))}
              </div>
            )
          }
        </Loaded>
      </main>
    </div>
  );
}
