import { SourceBadge } from '@renderer/components/Orders/SourceBadge';
import { formatTime, orToast, useIpc } from '@renderer/lib';
import { Badge, Button, Dialog } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import type { OrderPaper, OrderStatus } from '@shared/types/values';
import { nextStatus } from '@shared/utils/order-flow';
import { isFinalStatus } from '@shared/utils/status.utils';
import { ArrowRight, ChefHat, HandCoins, Printer, X } from 'lucide-react';
import { useRef, useState } from 'react';

import { CancelOrderDialog } from './CancelOrderDialog';
import { externalNumber, type ShownOrder } from './order-details';
import { MANUAL_SOURCE, ORDER_STATUS_LABELS, orderTypeLabel, SOURCE_NAMES } from './order-labels';
import { OrderAlerts } from './OrderAlerts';
import { OrderSummary } from './OrderSummary';

export interface OrderModalProps {
  order: ShownOrder;
  onClose: () => void;
  /**
   * The dialog's buttons call these three functions, which must also close the dialog. A button without its function is
   * hidden.
   */
  onUpdateStatus?: (status: OrderStatus) => unknown;
  onCancel?: (reason: string) => unknown;
  onProcessPayment?: () => unknown;
}

export function OrderModal({ order, onClose, onUpdateStatus, onCancel, onProcessPayment }: OrderModalProps) {
  const { invoke } = useIpc();
  const [cancelling, setCancelling] = useState(false);
  const content = useRef<HTMLDivElement>(null);
  const isFinal = isFinalStatus(order.status);
  const next = nextStatus(order.status, order.orderType);

  const print = (type: OrderPaper) =>
    orToast(invoke(IpcChannel.PRINTER_PRINT_ORDER, { orderId: order.id, type }), 'Erro ao imprimir pedido', {
      id: `print-${order.id}`,
    });

  return (
    <>
      <Dialog
        size="xl"
        title={
          <span className="flex flex-wrap items-center gap-x-3 gap-y-1">
            Pedido #{order.id}
            <Badge tone={order.status}>{ORDER_STATUS_LABELS[order.status] ?? ORDER_STATUS_LABELS.new}</Badge>
            {order.pickupCode && (
              <Badge tone="warning" solid>
                CÓDIGO: {order.pickupCode}
              </Badge>
            )}
          </span>
        }
        description={<Origin order={order} />}
        onClose={onClose}
        // Don't focus the first button, "Cancelar Pedido": staff who press Enter twice to open an order would press it.
        initialFocus={content}
        footer={
          <>
            {onCancel && !isFinal && (
              <Button variant="ghost" icon={X} onClick={() => setCancelling(true)} className="text-danger sm:mr-auto">
                Cancelar Pedido
              </Button>
            )}
            <Button icon={ChefHat} onClick={() => print('kitchen')}>
              Imprimir Cozinha
            </Button>
            <Button icon={Printer} onClick={() => print('full')}>
              Imprimir Via
            </Button>
            {onProcessPayment && order.paymentStatus !== 'paid' && order.status !== 'cancelled' && (
              <Button variant="success" icon={HandCoins} onClick={onProcessPayment}>
                Confirmar Recebimento
              </Button>
            )}
            {onUpdateStatus && !isFinal && (
              <Button variant="primary" icon={ArrowRight} onClick={() => onUpdateStatus(next)}>
                Avançar para {ORDER_STATUS_LABELS[next]}
              </Button>
            )}
          </>
        }
      >
        <div ref={content} tabIndex={-1} className="scroll-m-5 outline-none">
          <OrderAlerts order={order} onAnswered={onClose} />
          <OrderSummary order={order} />
        </div>
      </Dialog>
      {cancelling && (
        <CancelOrderDialog
          order={order}
          onClose={() => setCancelling(false)}
          onRequestSent={onClose}
          onCancel={(reason) => onCancel?.(reason)}
        />
      )}
    </>
  );
}

function Origin({ order }: { order: ShownOrder }) {
  const { source, orderType, createdAt } = order;
  const manual = orderType === 'table' ? orderTypeLabel(order) : MANUAL_SOURCE;
  const number = externalNumber(order);
  return (
    <span className="flex flex-wrap items-center gap-x-2 gap-y-1">
      <SourceBadge source={source} className="size-6" />
      <span>Origem: {SOURCE_NAMES[source] ?? manual}</span>
      <span aria-hidden>•</span>
      <span>{formatTime(createdAt)}</span>
      {number && (
        <Badge>
          {source === 'ifood' ? 'IFOOD ID' : 'ID'}: {number}
        </Badge>
      )}
    </span>
  );
}
