import { useIpc } from '@renderer/lib';
import { Button, Dialog, Field, TextInput, toast, usePending } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Order } from '@shared/types/records';
import { ShieldCheck } from 'lucide-react';
import { useState } from 'react';

interface HandshakeModalProps {
  order: Order;
  onClose: () => void;
  /** Called when iFood has accepted the code, so the order may be handed over. */
  onSuccess: () => unknown;
}

const SHORTEST_CODE = 4;
const LONGEST_CODE = 6;

/** The dialog for the code that an iFood customer tells the courier or cashier. iFood checks whether it is right. */
export function HandshakeModal({ order, onClose, onSuccess }: HandshakeModalProps) {
  const { invoke } = useIpc();
  const [code, setCode] = useState('');
  const [error, setError] = useState<string>();
  const type = order.orderType === 'delivery' ? 'delivery' : 'pickup';
  const handOver = type === 'delivery' ? 'entrega' : 'retirada';

  const [validating, validate] = usePending(async () => {
    if (code.length < SHORTEST_CODE) return;
    setError(undefined);
    try {
      const answer = await invoke(IpcChannel.IFOOD_VALIDATE_CODE, {
        externalOrderId: order.externalId ?? '',
        code,
        type,
      });
      if (!answer.success) return setError(answer.error);
    } catch (failure) {
      console.error('Erro ao validar o código:', failure);
      return setError('Falha na comunicação com o servidor.');
    }
    toast.success(`Código de ${handOver} validado com sucesso!`);
    await onSuccess();
  });

  return (
    <Dialog
      size="sm"
      icon={ShieldCheck}
      tone="danger"
      title="Confirmação iFood"
      description="Este pedido requer um código de segurança"
      onClose={onClose}
      onSubmit={validate}
      closeOnBackdrop
      footer={
        <>
          <Button onClick={onClose} disabled={validating}>
            Cancelar
          </Button>
          <Button type="submit" variant="primary" disabled={code.length < SHORTEST_CODE} loading={validating}>
            Confirmar Entrega
          </Button>
        </>
      }
    >
      <p className="text-center">
        Peça ao cliente o código de <strong>{handOver}</strong> do pedido <strong>#{order.id}</strong>, mostrado no
        aplicativo iFood dele.
      </p>
      <Field label="Código" hideLabel error={error} className="mt-4">
        <TextInput
          size="lg"
          inputMode="numeric"
          autoComplete="off"
          placeholder="0000"
          value={code}
          readOnly={validating}
          onChange={(typed) => {
            setCode(typed.replace(/\D/g, '').slice(0, LONGEST_CODE));
            setError(undefined);
          }}
          className="[&_input]:text-center [&_input]:text-3xl [&_input]:tracking-[0.4em]"
        />
      </Field>
      <p className="text-muted mt-4 text-sm">
        <strong>DICA:</strong> Alguns clientes recebem o código via push ou no menu &quot;Ajuda&quot; do pedido no app
        iFood.
      </p>
    </Dialog>
  );
}
