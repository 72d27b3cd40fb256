import { repeatChange } from '@renderer/components/Orders/change-notice';
import type { CloseBillResult } from '@renderer/components/Orders/PaymentModal';
import { orToast } from '@renderer/lib/errors';
import { toast } from '@renderer/ui';
import type { Invoke } from '@shared/channels';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Outcome } from '@shared/types/outcome';
import type { Order } from '@shared/types/records';
import type { OrderStatus } from '@shared/types/values';
import { nextStatus } from '@shared/utils/order-flow';
import { totalMinusPaidOnline } from '@shared/utils/order-totals';
import type { Dispatch, SetStateAction } from 'react';

import type { ShownOrder } from '../../components/Orders/order-details';

/** What staff must enter or confirm before an order can advance. */
export interface Question {
  /** 'preparation' asks whether to prepare the order now, although it is scheduled for later. */
  name: 'payment' | 'deliveryCode' | 'preparation';
  order: ShownOrder;
}

interface Board {
  invoke: Invoke;
  reload: () => Promise<void>;
  setDetails: Dispatch<SetStateAction<ShownOrder | null>>;
  /** Opens the dialog for a question. Null closes it. */
  ask: (question: Question | null) => void;
}

/** Shows a message on the board. It replaces the previous one, as messages would pile up in busy hours. */
const showMessage = (text: string) => toast.success(text, { id: 'board' });

/**
 * The actions for an order on the board. If an action fails, staff see the reason, and the order and the board are
 * reloaded.
 */
export function createOrderActions({ invoke, reload, setDetails, ask }: Board) {
  /** Updates or closes the details dialog, but only if it still shows this order and not another one. */
  const updateDetails = (orderId: number, order: ShownOrder | null) =>
    setDetails((open) => (open?.id === orderId ? order : open));

  async function succeeds(order: ShownOrder, request: Promise<Outcome>, failure: string): Promise<boolean> {
    const isDone = (await orToast(request, failure, { id: `order-${order.id}` })) !== false;
    if (isDone) return true;
    // Somebody else has probably changed the order in the meantime, so show its current state.
    const [current] = await Promise.all([read(order), reload()]);
    updateDetails(order.id, current);
    return false;
  }

  /** Loads the order with its items. Null if it doesn't exist any more. If loading fails, returns the given order. */
  async function read(order: ShownOrder): Promise<ShownOrder | null> {
    try {
      return await invoke(IpcChannel.ORDERS_GET, order.id);
    } catch (error) {
      console.error('Erro ao buscar o pedido:', error);
      return order;
    }
  }

  /** Reloads an order before its payment. If it is already paid, tells staff, closes its dialogs and returns null. */
  async function readUnpaid(order: ShownOrder): Promise<ShownOrder | null> {
    const current = await read(order);
    if (current?.paymentStatus !== 'paid') return current;
    toast.info(`O pedido #${order.id} já foi pago`);
    ask(null);
    updateDetails(order.id, null);
    await reload();
    return null;
  }

  async function askPayment(order: ShownOrder) {
    const current = await readUnpaid(order);
    if (current) ask({ name: 'payment', order: current });
  }

  async function openDetails(order: ShownOrder) {
    setDetails(await read(order));
  }

  async function pressCardButton(order: ShownOrder) {
    if (nextStatus(order.status, order.orderType) === 'preparing' && isScheduled(order))
      return ask({ name: 'preparation', order });
    return advance(order);
  }

  /** Advances an order to its next status. If that requires a payment or a code, asks for it first. */
  async function advance(order: ShownOrder) {
    if (owesAtHandOver(order)) return askPayment(order);
    const status = nextStatus(order.status, order.orderType);
    // iFood accepts some orders as delivered only after staff have entered the customer's code.
    if (status === 'delivered' && needsCode(order)) return ask({ name: 'deliveryCode', order });
    return move(order, status);
  }

  async function move(order: ShownOrder, status: OrderStatus) {
    const { id } = order;
    const request = invoke(IpcChannel.ORDERS_UPDATE_STATUS, { id, status });
    if (!(await succeeds(order, request, 'Erro ao atualizar status'))) return;
    showMessage(`Pedido #${id} atualizado`);
    updateDetails(id, null);
    await reload();
  }

  async function cancel(order: ShownOrder, reason: string) {
    const { id } = order;
    const request = invoke(IpcChannel.ORDERS_CANCEL, { id, reason });
    if (!(await succeeds(order, request, 'Erro ao cancelar pedido'))) return;
    showMessage(`Pedido #${id} cancelado`);
    updateDetails(id, null);
    await reload();
  }

  async function pay(order: ShownOrder, payment: CloseBillResult) {
    const { paymentMethod, discount, paymentStatus } = payment;
    // "Pagar na Entrega" was chosen: the customer pays later, so there is nothing to record.
    if (paymentStatus === 'pending') {
      toast.info(`Pedido #${order.id} continua com pagamento pendente`);
      return ask(null);
    }

    if (!(await readUnpaid(order))) return;
    // Send the service fee that the order already has. `payment.serviceFee` is 0, because the dialog didn't add any.
    const request = { id: order.id, paymentMethod, discount, serviceFee: order.serviceFee, billTotal: order.total };
    const isPaid = await succeeds(order, invoke(IpcChannel.ORDERS_PAY, request), 'Erro ao confirmar pagamento');
    // The payment may have been refused because the order's total has changed. `askPayment` reloads the order and asks
    // again.
    if (!isPaid) return askPayment(order);
    ask(null);
    updateDetails(order.id, null);

    // Reload the order, because somebody else may have changed its status in the meantime.
    const current = await read(order);
    toast.success('Pagamento confirmado!', repeatChange(payment, current ? totalMinusPaidOnline(current) : undefined));
    if (current?.status === 'ready' || current?.status === 'delivering') {
      if (needsCode(current)) ask({ name: 'deliveryCode', order: current });
      else {
        const handOver = invoke(IpcChannel.ORDERS_UPDATE_STATUS, { id: current.id, status: 'delivered' });
        await succeeds(current, handOver, 'Erro ao atualizar status');
      }
    }
    await reload();
  }

  return { openDetails, pressCardButton, advance, askPayment, move, cancel, pay };
}

export type OrderActions = ReturnType<typeof createOrderActions>;

function owesAtHandOver({ paymentStatus, status, orderType }: Order): boolean {
  if (paymentStatus !== 'pending') return false;
  return status === 'delivering' || (status === 'ready' && orderType === 'pickup');
}

const isScheduled = ({ orderTiming, deliveryDateTime }: Order) => orderTiming === 'SCHEDULED' && !!deliveryDateTime;

const needsCode = ({ source, handshakeValidationType }: Order) =>
  source === 'ifood' && handshakeValidationType === 'CODE';
