import { orToast, useIpc } from '@renderer/lib';
import { Button, Notice, toast, usePending } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Order } from '@shared/types/records';
import { useNavigate } from 'react-router';

import { formatSchedule } from './order-labels';

interface OrderAlertsProps {
  order: Order;
  /** Called after staff have answered or dismissed an alert. */
  onAnswered: () => void;
}

/** Alerts at the top of an order: cancelled items, the customer's request to cancel, or a scheduled delivery time. */
export function OrderAlerts({ order, onAnswered }: OrderAlertsProps) {
  const { invoke } = useIpc();
  const navigate = useNavigate();

  async function acknowledgeCancelledItems() {
    const request = invoke(IpcChannel.ORDERS_ACKNOWLEDGE_ITEM_CANCELLATION, { id: order.id });
    if (!(await orToast(request, 'Erro ao registrar ciência'))) return;
    toast.success('Alerta de cancelamento limpo!');
    onAnswered();
  }

  const [isAnswering, answerCustomer] = usePending(async (action: 'accept' | 'deny') => {
    const answer = { externalOrderId: order.externalId ?? '', action };
    if (!(await orToast(invoke(IpcChannel.IFOOD_RESPOND_CANCELLATION, answer), 'Erro ao responder ao iFood'))) return;
    toast.success(action === 'accept' ? 'Cancelamento aceito!' : 'Cancelamento recusado!');
    onAnswered();
  });

  return (
    <div className="space-y-3 not-empty:mb-5">
      {order.orderType === 'table' && order.itemCancelledAlert && (
        <Notice
          tone="danger"
          title="Devolução de Item na Mesa"
          action={<Button onClick={acknowledgeCancelledItems}>Entendido / Limpar Alerta</Button>}
        >
          Um ou mais itens deste pedido foram devolvidos/cancelados. Verifique a lista abaixo.
        </Notice>
      )}
      {order.externalCancellationRequested && (
        <Notice
          tone="danger"
          title="O Cliente solicitou o cancelamento deste pedido"
          action={
            <div className="flex flex-wrap gap-2">
              {/* On the page "Negociações", staff see more details, such as photos, and can make a counter-offer. */}
              {order.externalCancellationDisputeId && (
                <Button variant="ghost" onClick={() => navigate('/disputes')}>
                  Ver Negociação
                </Button>
              )}
              {order.source === 'ifood' && (
                <>
                  <Button loading={isAnswering} onClick={() => answerCustomer('deny')}>
                    Recusar / Manter Pedido
                  </Button>
                  <Button variant="danger" loading={isAnswering} onClick={() => answerCustomer('accept')}>
                    Aceitar Cancelamento
                  </Button>
                </>
              )}
            </div>
          }
        >
          Motivo: <span className="underline">{order.externalCancellationReason || 'Não especificado'}</span>
        </Notice>
      )}
      {order.orderTiming === 'SCHEDULED' && order.deliveryDateTime && (
        <Notice tone="warning" title="Pedido Agendado">
          <span className="text-lg font-bold">{formatSchedule(order.deliveryDateTime) ?? '--/--'}</span>
        </Notice>
      )}
    </div>
  );
}
