import { errorText, orThrow } from '@renderer/lib/errors';
import { type IpcClient, useIpc } from '@renderer/lib/ipc';
import { useRequest } from '@renderer/lib/useRequest';
import { Button, Field, TextInput, toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { useState } from 'react';

import { Step } from './Step';

interface IfoodStepProps {
  accountEmail: string;
  onDone: () => void;
}

/** Requests an appointment with ZarnFood's support staff, who connect the restaurant to iFood. */
export function IfoodStep({ accountEmail, onDone }: IfoodStepProps) {
  const { invoke } = useIpc();
  const restaurant = useRequest(IpcChannel.RESTAURANT_GET, []);
  const [typedPhone, setTypedPhone] = useState<string>();
  const phone = typedPhone ?? restaurant.data?.phone ?? '';

  return (
    <Step
      title="Integração iFood (Homologação)"
      description="Se você trabalha com iFood, a integração necessita de um técnico de suporte para a homologação. Deseja agendar?"
      footer={
        <>
          <Button size="lg" onClick={onDone}>
            Não trabalho com iFood
          </Button>
          <Button
            type="submit"
            variant="primary"
            size="lg"
            disabled={!phone.trim()}
            onClick={async () => {
              await requestSupport(invoke, { email: accountEmail, phone });
              onDone();
            }}
          >
            Solicitar Agendamento
          </Button>
        </>
      }
    >
      <Field label="Telefone para contato" hint="O técnico liga ou escreve para este número.">
        <TextInput type="tel" placeholder="(00) 00000-0000" value={phone} onChange={setTypedPhone} />
      </Field>
    </Step>
  );
}

/** Asks ZarnFood's support staff for an appointment to connect iFood. If this fails, the setup goes on. */
async function requestSupport(invoke: IpcClient['invoke'], contact: { email: string; phone: string }): Promise<void> {
  try {
    await orThrow(invoke(IpcChannel.LICENSE_SCHEDULE_SUPPORT, { ...contact, subject: 'Homologação iFood' }));
    toast.success('Solicitação de agendamento enviada!');
  } catch (error) {
    console.error('Erro ao agendar suporte iFood:', error);
    toast.error('O agendamento do iFood não foi solicitado', {
      description: errorText(error),
      duration: 30_000,
      action: { label: 'Tentar de novo', onClick: () => void requestSupport(invoke, contact) },
    });
  }
}
