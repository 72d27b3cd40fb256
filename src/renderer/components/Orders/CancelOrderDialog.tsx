import { formatCurrency, orToast, useIpc, useRequest } from '@renderer/lib';
import { Button, Dialog, Field, Loaded, Notice, RadioGroup, TextArea, usePending } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Order } from '@shared/types/records';
import { totalMinusPaidOnline } from '@shared/utils/order-totals';
import { useState } from 'react';

import { PAYMENT_METHODS } from './payment-methods';

interface CancelOrderDialogProps {
  order: Order;
  onClose: () => void;
  /** Cancels the order. Not called for iFood orders, because this dialog itself asks iFood to cancel them. */
  onCancel: (reason: string) => unknown;
  /** Only called for iFood orders, after the cancellation request was sent to iFood. */
  onRequestSent: () => void;
}

export function CancelOrderDialog({ order, onClose, onCancel, onRequestSent }: CancelOrderDialogProps) {
  const { invoke } = useIpc();
  const isIfood = order.source === 'ifood';
  const paidHere = PAYMENT_METHODS.find(({ value }) => value === order.paymentMethod);
  const [reason, setReason] = useState('');

  const [sending, confirm] = usePending(async () => {
    if (!isIfood) return onCancel(reason.trim() || 'Solicitado pelo operador');
    if (!reason || !order.externalId) return;
    const cancellation = { externalOrderId: order.externalId, reasonCode: reason };
    const answer = await orToast(
      invoke(IpcChannel.IFOOD_REQUEST_CANCELLATION, cancellation),
      'Erro ao cancelar no iFood',
    );
    if (answer) onRequestSent();
  });

  return (
    <Dialog
      title="Confirmar Cancelamento"
      description={`Pedido #${order.id}`}
      onClose={onClose}
      onSubmit={confirm}
      busy={sending}
      footer={
        <>
          <Button onClick={onClose} disabled={sending}>
            Voltar
          </Button>
          <Button type="submit" variant="danger" loading={sending} disabled={isIfood && !reason}>
            Confirmar Cancelamento
          </Button>
        </>
      }
    >
      {order.paymentStatus === 'paid' && paidHere && (
        <Notice tone="warning" className="mb-4">
          Já foi pago: devolva {formatCurrency(totalMinusPaidOnline(order))} ao cliente ({paidHere.label}).
        </Notice>
      )}
      {isIfood ? (
        <IfoodReasons externalOrderId={order.externalId} chosen={reason} onChoose={setReason} />
      ) : (
        <Field label="Descreva o motivo:">
          <TextArea
            rows={3}
            value={reason}
            onChange={setReason}
            placeholder="Ex: Pedido duplicado, cliente desistiu..."
          />
        </Field>
      )}
    </Dialog>
  );
}

interface IfoodReasonsProps {
  externalOrderId: string | null;
  chosen: string;
  onChoose: (code: string) => void;
}

function IfoodReasons({ externalOrderId, chosen, onChoose }: IfoodReasonsProps) {
  const reasons = useRequest(IpcChannel.IFOOD_GET_CANCELLATION_REASONS, externalOrderId ? [{ externalOrderId }] : null);
  return (
    <>
      <p className="mb-3 font-semibold">Selecione o motivo de cancelamento exigido pelo iFood:</p>
      <Loaded request={reasons} skeleton={<output>Buscando motivos no iFood...</output>}>
        {(data) =>
          data.length > 0 ? (
            <RadioGroup
              label="Motivo do cancelamento"
              value={chosen || null}
              onChange={onChoose}
              options={data.map(({ cancelCodeId, description }) => ({ value: cancelCodeId, label: description }))}
            />
          ) : (
            <Notice
              tone="warning"
              title="O iFood não enviou motivos"
              action={
                <Button size="sm" onClick={reasons.reload}>
                  Buscar de novo
                </Button>
              }
            >
              Sem um motivo do iFood, o pedido não pode ser cancelado por aqui. Busque de novo ou cancele no painel do
              iFood.
            </Notice>
          )
        }
      </Loaded>
    </>
  );
}
