import { PaymentModal } from '@renderer/components/Orders/PaymentModal';

import { billOf } from '../bill';
import type { OrderActions, Question } from '../order-actions';
import { ConfirmPreparationModal } from './ConfirmPreparationModal';
import { HandshakeModal } from './HandshakeModal';

interface QuestionDialogProps {
  question: Question;
  actions: OrderActions;
  onClose: () => void;
}

/** Shows the dialog that staff must complete before an order can advance, for example to take its payment. */
export function QuestionDialog({ question: { name, order }, actions, onClose }: QuestionDialogProps) {
  switch (name) {
    case 'payment':
      return (
        <PaymentModal
          // If the order's total changes, the new key makes React create the dialog again, with the new amount.
          key={order.total}
          mode="receive"
          bill={billOf(order)}
          orderType={order.orderType}
          deliveryFee={order.deliveryFee}
          onClose={onClose}
          onConfirm={(payment) => actions.pay(order, payment)}
        />
      );
    case 'deliveryCode':
      return (
        <HandshakeModal
          order={order}
          onClose={onClose}
          onSuccess={() => {
            onClose();
            return actions.move(order, 'delivered');
          }}
        />
      );
    case 'preparation':
      return (
        <ConfirmPreparationModal
          order={order}
          onClose={onClose}
          onConfirm={() => {
            onClose();
            return actions.move(order, 'preparing');
          }}
        />
      );
  }
}
