import { Panel } from '@renderer/components/shared/Panel';
import { WhatsAppCode } from '@renderer/components/shared/WhatsAppCode';
import { useWhatsAppPairing } from '@renderer/lib/useWhatsAppPairing';
import { Badge, Button, Spinner } from '@renderer/ui';
import { CircleCheck, QrCode, Unplug } from 'lucide-react';
import { useEffect } from 'react';

import { Step } from './Step';

/** How long the success message is shown before the next step comes. */
const PAUSE_MS = 1_500;

export function WhatsAppStep({ onDone }: { onDone: () => void }) {
  const pairing = useWhatsAppPairing();
  const connected = pairing.status === 'CONNECTED';

  useEffect(() => {
    if (!connected) return;
    const timer = setTimeout(onDone, PAUSE_MS);
    return () => clearTimeout(timer);
  }, [connected, onDone]);

  return (
    <Step
      title="Conectar WhatsApp"
      description={
        pairing.qrCode
          ? 'Escaneie o QR Code abaixo para habilitar o atendimento automático por IA.'
          : 'Com o WhatsApp conectado, o atendente virtual pode responder aos seus clientes.'
      }
      footer={
        <>
          <Button size="lg" onClick={onDone}>
            Configurar Depois
          </Button>
          {connected && (
            <Button variant="primary" size="lg" onClick={onDone}>
              Avançar
            </Button>
          )}
        </>
      }
    >
      <PairingPanel {...pairing} />
    </Step>
  );
}

function PairingPanel({ status, qrCode, failed, starting, start }: ReturnType<typeof useWhatsAppPairing>) {
  if (starting) {
    return (
      <Panel
        picture={<Spinner className="text-brand size-12" />}
        title="Iniciando WhatsApp..."
        description="Aguarde a inicialização do serviço nativo"
      />
    );
  }
  if (status === 'CONNECTED') {
    return (
      <Panel
        tone="success"
        icon={CircleCheck}
        title="WhatsApp Conectado!"
        description="Autenticação realizada com sucesso."
      >
        <Badge tone="success">
          <Dot /> Sincronizando Dados
        </Badge>
      </Panel>
    );
  }
  if (qrCode) {
    return (
      <Panel
        picture={<WhatsAppCode image={qrCode} className="size-60" />}
        title="Aponte seu WhatsApp"
        description={
          <>
            Vá em <strong>Aparelhos Conectados</strong> &gt; <strong>Conectar um Aparelho</strong>
          </>
        }
      >
        <Badge tone="warning">
          <Dot /> Aguardando Leitura
        </Badge>
      </Panel>
    );
  }
  if (failed) {
    return (
      <Panel
        icon={Unplug}
        title="WhatsApp não conectado"
        description="Não foi possível conectar agora. Você pode continuar e conectar depois em Configurações > WhatsApp."
      >
        <Button size="sm" onClick={start}>
          Tentar Novamente
        </Button>
      </Panel>
    );
  }
  return (
    <Panel icon={QrCode} title="Iniciando WhatsApp..." description="Carregando o mecanismo nativo em segundo plano">
      <Button size="sm" onClick={start}>
        Iniciar Conexão Manualmente
      </Button>
    </Panel>
  );
}

const Dot = () => <span aria-hidden className="size-2 animate-pulse rounded-full bg-(--tint)" />;
