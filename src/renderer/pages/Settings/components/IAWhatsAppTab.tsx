/*
 * Renders the card for the restaurant's WhatsApp session: a status badge, a panel that follows the
 * pairing state, and buttons to end the session or refresh. The hook useWhatsAppPairing supplies
 * the state, which flows down as props, so the helpers derive what they show from status and
 * qrCode. Ending the session goes through IPC and then calls reload, since the tab keeps no
 * connection state of its own. A separate effect remembers the previous status to notice the
 * moment of connecting.
 */
import { Panel } from '@renderer/components/shared/Panel';
import { WhatsAppCode } from '@renderer/components/shared/WhatsAppCode';
import { orToast, useIpc } from '@renderer/lib';
import { useWhatsAppPairing } from '@renderer/lib/useWhatsAppPairing';
import { Badge, Button, Card, Spinner, toast, type Tone } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { CircleCheck, RotateCw, Smartphone, Unplug } from 'lucide-react';
import { useEffect, useRef } from 'react';

/** Shows the QR code that connects the restaurant's WhatsApp, and the status of the connection. */
export default function IAWhatsAppTab() {
  const { invoke } = useIpc();
  const { status, qrCode, isUnlinked, reload } = useWhatsAppPairing();
  const isConnected = status === 'CONNECTED';
  usePairingNotice(status);

  async function disconnect() {
    // On failure orToast gives a falsy result, so the success toast and the reload are skipped and
    // the tab keeps its present state.
    if (!(await orToast(invoke(IpcChannel.ZARNZAP_STOP), 'Erro ao desconectar'))) return;
    toast.success('WhatsApp desconectado!');
    reload();
  }

  return (
    <Card
      title="Conexão WhatsApp"
      description="Gerencie a sessão do WhatsApp para o atendimento automático por IA."
      actions={<StatusChip status={status} />}
      className="max-w-3xl"
    >
      <Connection status={status} qrCode={qrCode} />
      <div className="mt-4 flex flex-wrap justify-end gap-2">
        {/* Also shown after WhatsApp has ended the connection, because this button removes the warning about it. */}
        {(isConnected || isUnlinked) && (
          <Button icon={Unplug} onClick={disconnect} className="text-danger">
            Desconectar Sessão
          </Button>
        )}
        <Button icon={RotateCw} onClick={reload}>
          Atualizar
        </Button>
      </div>
    </Card>
  );
}

/**
 * Taken from the hook's return type, so the props below follow it when its statuses change.
 */
type Pairing = ReturnType<typeof useWhatsAppPairing>;

/** Shows a toast when WhatsApp gets connected while this tab is open, because the small status is easily overlooked. */
function usePairingNotice(status: Pairing['status']): void {
  // Starts with the status at mount, so opening the tab on a session that is already connected
  // shows no toast.
  const last = useRef(status);
  useEffect(() => {
    // A falsy previous status means that the state was still unknown, so its first answer isn't
    // news. For example, undefined to CONNECTED stays quiet, while NOT_RUNNING to CONNECTED shows
    // the toast.
    if (status === 'CONNECTED' && last.current && last.current !== status) {
      toast.success('WhatsApp conectado! Serviço nativo ativo e em execução.');
    }
    // Must come after the comparison, which would otherwise compare the status with itself. A ref
    // is enough, because a change to it needs no new render.
    last.current = status;
  }, [status]);
}

function StatusChip({ status }: Pick<Pairing, 'status'>) {
  if (status === 'CONNECTED') return <Pulsing tone="success">Conectado</Pulsing>;
  if (status === 'NOT_RUNNING') return <Badge tone="danger">Offline</Badge>;
  return <Badge>Desconectado</Badge>;
}

/**
 * The order of the checks sets the precedence: unknown status, connected, QR code, then service
 * not running. A code is therefore shown even if the status is NOT_RUNNING.
 */
function Connection({ status, qrCode }: Pick<Pairing, 'status' | 'qrCode'>) {
  if (!status) {
    return (
      <Panel
        picture={<Spinner className="text-brand size-12" />}
        title="Verificando status de conexão..."
        description="Um instante."
      />
    );
  }
  if (status === 'CONNECTED') {
    return (
      <Panel
        tone="success"
        icon={CircleCheck}
        title="WhatsApp Conectado!"
        description="Autenticação ativa e operacional."
      >
        <Pulsing tone="success">Sessão Ativa</Pulsing>
      </Panel>
    );
  }
  if (qrCode) {
    return (
      <Panel
        picture={<WhatsAppCode image={qrCode} className="size-48" />}
        title="Aponte seu celular"
        description={
          <>
            Abra o WhatsApp no aparelho → <strong>Aparelhos Conectados</strong> → Conectar um Aparelho.
          </>
        }
      >
        <Pulsing tone="warning">Aguardando Leitura</Pulsing>
      </Panel>
    );
  }
  if (status === 'NOT_RUNNING') {
    return (
      <Panel
        icon={Unplug}
        title="Serviço WhatsApp Indisponível"
        description="O mecanismo nativo do WhatsApp falhou ao carregar ou inicializar."
      />
    );
  }
  // Left for a known status that is neither connected nor NOT_RUNNING while there is no code to
  // scan yet.
  return <Panel icon={Smartphone} title="Iniciando WhatsApp..." description="Isso pode levar alguns segundos." />;
}

const Pulsing = ({ tone, children }: { tone: Tone; children: string }) => (
  <Badge tone={tone}>
    <span className="size-2 animate-pulse rounded-full bg-(--tint)" />
    {children}
  </Badge>
);
