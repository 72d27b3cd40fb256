import { Button, Dialog } from '@renderer/ui';
import type { Order } from '@shared/types/records';
import { CalendarClock, Clock } from 'lucide-react';

import { formatSchedule } from '../../../components/Orders/order-labels';

interface ConfirmPreparationModalProps {
  order: Order;
  onClose: () => void;
  onConfirm: () => unknown;
}

/** Asks for confirmation before the kitchen starts to prepare an order that is scheduled for later. */
export function ConfirmPreparationModal({ order, onClose, onConfirm }: ConfirmPreparationModalProps) {
  const schedule = formatSchedule(order.deliveryDateTime);
  return (
    <Dialog
      size="sm"
      icon={CalendarClock}
      tone="warning"
      title="Pedido Agendado"
      description={
        <>
          Tem certeza que deseja iniciar o preparo do pedido <strong>#{order.id}</strong> agora?
        </>
      }
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>Aguardar</Button>
          <Button variant="warning" onClick={onConfirm}>
            Iniciar Preparo
          </Button>
        </>
      }
    >
      {schedule && (
        <div className="tint-warning tinted rounded-lg border px-4 py-3 text-center">
          <p className="text-sm font-semibold">Agendado para:</p>
          <p className="flex items-center justify-center gap-2 text-lg font-bold">
            <Clock aria-hidden className="size-5" />
            {schedule}
          </p>
        </div>
      )}
    </Dialog>
  );
}
