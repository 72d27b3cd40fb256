import { isDesktop, orToast, useIpc, useRequest } from '@renderer/lib';
import { toast } from '@renderer/ui';
import type { OrderListEntry, OrdersEvents } from '@shared/channels/orders';
import { IpcChannel } from '@shared/types/ipc.types';
import { useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';

import { orderNumber } from './cards';
import { CANCELLATION_SOUND_URL, KITCHEN_ALERT_SOUND_URL, play } from './sounds';

/** The limit is higher than any kitchen needs, because an order missing in the answer would never be cooked. */
const TO_PREPARE = { toPrepare: true, includeDetails: true, limit: 1000 };
/** How long a cancelled order stays on the board, marked as cancelled, so that the cook notices. */
const CANCELLED_CARD_MS = 15_000;
const ALERT = { duration: 8000 };

/**
 * Loads the orders to prepare. Browsers on other devices aren't told of changes, so the page must also call
 * `request.reload` regularly.
 */
export function useKitchenOrders({ soundOn }: { soundOn: boolean }) {
  const { invoke, on } = useIpc();
  const request = useRequest(IpcChannel.ORDERS_LIST, [TO_PREPARE]);
  const { data, reload } = request;
  const [cancelled, setCancelled] = useState<OrderListEntry[]>([]);
  // Leave out cancelled orders. `data` may still contain them, because it may have been loaded before the cancellation.
  const active = useMemo(
    () => (data ?? []).filter(({ id }) => !cancelled.some((order) => order.id === id)),
    [data, cancelled],
  );
  const newOrders = useRef(0);
  const playIfOn = (url: string) => soundOn && play(url);

  function showCancelled(orderId: number) {
    const order = active.find(({ id }) => id === orderId);
    if (!order) return;
    setCancelled((orders) => [...orders.filter(({ id }) => id !== orderId), order]);
    setTimeout(() => setCancelled((orders) => orders.filter((other) => other !== order)), CANCELLED_CARD_MS);
    playIfOn(CANCELLATION_SOUND_URL);
    toast.error(`Pedido ${orderNumber(orderId)} foi CANCELADO no POS!`, ALERT);
  }

  const tellOfNewOrder = useEffectEvent(() => {
    playIfOn(KITCHEN_ALERT_SOUND_URL);
    const count = ++newOrders.current;
    toast.info(count === 1 ? 'Novo pedido recebido!' : `${count} novos pedidos recebidos!`, {
      id: 'new-orders',
      onGone: () => (newOrders.current = 0),
    });
  });
  const known = useRef<ReadonlySet<number>>(undefined);
  useEffect(() => {
    if (!data) return;
    const before = known.current;
    known.current = new Set(data.map(({ id }) => id));
    // Browsers on the network get no event for a new order. They notice it by comparing the lists.
    if (!isDesktop() && before && data.some(({ id }) => !before.has(id))) tellOfNewOrder();
  }, [data]);
  const onStatusChanged = useEffectEvent(({ orderId, status }: OrdersEvents['order:statusChanged']) => {
    void reload();
    if (status === 'cancelled') return showCancelled(Number(orderId));
    // If the order was shown as cancelled, show it as active again: a marketplace can withdraw a cancellation.
    setCancelled((orders) => orders.filter(({ id }) => id !== Number(orderId)));
    if (status !== 'item_cancelled') return;
    playIfOn(CANCELLATION_SOUND_URL);
    toast.warning(`Item cancelado/devolvido no Pedido #${orderId}!`, ALERT);
  });
  useEffect(() => {
    const onNewOrder = () => {
      void reload();
      tellOfNewOrder();
    };
    const stops = [on('order:new', onNewOrder), on('order:statusChanged', (change) => onStatusChanged(change))];
    return () => stops.forEach((stop) => stop());
  }, [on, reload]);

  const advance = useCallback(
    async ({ id, status }: OrderListEntry) => {
      const next = status === 'confirmed' ? 'preparing' : 'ready';
      const request = invoke(IpcChannel.ORDERS_UPDATE_STATUS, { id, status: next });
      await orToast(request, 'Erro ao avançar o pedido', { id: `order-${id}` });
      await reload();
    },
    [invoke, reload],
  );

  return { request, active, cancelled, advance };
}
