import { orToast } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import type { RequestState } from '@renderer/lib/useRequest';
import { tabPath } from '@renderer/pages/Settings/tab-path';
import { useIfoodStore } from '@renderer/stores/ifood-store';
import { useNineFoodStore } from '@renderer/stores/ninefood-store';
import { Button, type ButtonVariant, Dialog, toast } from '@renderer/ui';
import type { Channels } from '@shared/channels';
import { IpcChannel } from '@shared/types/ipc.types';
import type { ReactNode } from 'react';
import { useNavigate } from 'react-router';

export type StoreName = 'ifood' | 'ninefood' | 'digital_menu';

interface PopupProps {
  onClose: () => void;
}

interface StoreDialogProps extends PopupProps {
  title: string;
  subtitle: string;
  children: ReactNode;
  action: { label: string; variant: ButtonVariant; run: () => unknown };
}

/** A dialog with the status of one sales channel and a single button, for example to pause or to reconnect it. */
function StoreDialog({ title, subtitle, children, action, onClose }: StoreDialogProps) {
  return (
    <Dialog
      size="sm"
      title={title}
      description={subtitle}
      onClose={onClose}
      initialFocus="dialog"
      footer={
        <Button fullWidth size="lg" variant={action.variant} onClick={action.run}>
          {action.label}
        </Button>
      }
    >
      <p className="text-lg text-pretty">{children}</p>
    </Dialog>
  );
}

export function IFoodPopup({ onClose }: PopupProps) {
  const { connectionStatus, setMerchantStatus, fetchStatus } = useIfoodStore();
  const dialog = { title: 'Integração iFood', subtitle: 'Status da Conexão', onClose };
  if (!connectionStatus?.connected) {
    return <NotConnected {...dialog} name="iFood" isElsewhere={connectionStatus?.pairedElsewhere} />;
  }

  async function change(operation: 'open' | 'close', texts: { done: string; failed: string }) {
    if (await setMerchantStatus(operation)) {
      toast.success(texts.done, { id: 'ifood-store' });
      await fetchStatus();
    } else toast.error(texts.failed, { id: 'ifood-store' });
    onClose();
  }

  if (connectionStatus.settings.pollingPaused) {
    return (
      <StoreDialog
        {...dialog}
        action={{
          label: 'Conectar / Reativar Loja',
          variant: 'success',
          run: () =>
            change('open', {
              done: 'Polling do iFood retomado. Loja aberta!',
              failed: 'Erro ao conectar iFood.',
            }),
        }}
      >
        O monitoramento de pedidos está <strong>PAUSADO</strong>. O iFood fechará a sua loja automaticamente por
        inatividade de integração.
      </StoreDialog>
    );
  }
  return (
    <StoreDialog
      {...dialog}
      action={{
        label: 'Desconectar / Pausar Loja',
        variant: 'danger',
        run: () =>
          change('close', {
            done: 'Polling do iFood interrompido. A loja fechará em instantes.',
            failed: 'Erro ao desconectar iFood.',
          }),
      }}
    >
      O monitoramento de pedidos está <strong>ATIVO</strong>. Seu restaurante está recebendo pedidos do iFood
      normalmente.
    </StoreDialog>
  );
}

export function NineFoodPopup({ onClose }: PopupProps) {
  const { connectionStatus, merchantStatus, setMerchantStatus, fetchMerchantStatus } = useNineFoodStore();
  const dialog = { title: 'Integração 99Food', subtitle: 'Status da Loja', onClose };
  if (!connectionStatus?.connected) {
    return <NotConnected {...dialog} name="99Food" isElsewhere={connectionStatus?.pairedElsewhere} />;
  }
  const isOpen = merchantStatus === 'open';

  async function change() {
    if (await setMerchantStatus(isOpen ? 'close' : 'open')) {
      toast.success(`Loja 99Food ${isOpen ? 'fechada' : 'aberta'} com sucesso!`, { id: 'ninefood-store' });
      await fetchMerchantStatus();
    } else toast.error('Erro ao alterar status da loja 99Food.', { id: 'ninefood-store' });
    onClose();
  }

  return (
    <StoreDialog
      {...dialog}
      action={{ label: isOpen ? 'Fechar Loja' : 'Abrir Loja', variant: isOpen ? 'danger' : 'success', run: change }}
    >
      O monitoramento de pedidos está <strong>ATIVO</strong>. A sua loja está atualmente{' '}
      <strong className={isOpen ? 'text-success' : 'text-danger'}>{isOpen ? 'ABERTA' : 'FECHADA'}</strong> no 99Food.
    </StoreDialog>
  );
}

interface NotConnectedProps extends PopupProps {
  name: string;
  title: string;
  subtitle: string;
  isElsewhere?: boolean;
}

function NotConnected({ name, isElsewhere, onClose, ...dialog }: NotConnectedProps) {
  const navigate = useNavigate();
  return (
    <StoreDialog
      {...dialog}
      onClose={onClose}
      action={{
        label: 'Ir para Configurações',
        variant: 'primary',
        run: () => {
          onClose();
          void navigate(tabPath(name));
        },
      }}
    >
      {isElsewhere
        ? `Os pedidos do ${name} chegam em outro computador do restaurante. Para recebê-los neste computador, assuma a loja nas configurações.`
        : `A integração com o ${name} não está configurada ou conectada no momento.`}
    </StoreDialog>
  );
}

interface DigitalMenuPopupProps extends PopupProps {
  status: RequestState<ReturnType<Channels['digitalMenu:getStatus']>>;
}

export function DigitalMenuPopup({ status, onClose }: DigitalMenuPopupProps) {
  const { invoke } = useIpc();
  const dialog = { title: 'Cardápio Digital', subtitle: 'Status do Sincronizador', onClose };

  async function change(active: boolean, texts: { done: string; failed: string }) {
    const request = invoke(IpcChannel.DIGITAL_MENU_SET_STATUS, { active });
    if (await orToast(request, texts.failed)) toast.success(texts.done);
    await status.reload();
    onClose();
  }

  if (!status.data) {
    return (
      <StoreDialog {...dialog} action={{ label: 'Tentar Novamente', variant: 'primary', run: status.reload }}>
        Não foi possível ler o status do Cardápio Digital.
      </StoreDialog>
    );
  }
  if (status.data.active && !status.data.hasAccount) return <NotConnected {...dialog} name="Cardápio Digital" />;
  if (status.data.active) {
    return (
      <StoreDialog
        {...dialog}
        action={{
          label: 'Desconectar / Pausar Cardápio',
          variant: 'danger',
          run: () =>
            change(false, {
              done: 'Sincronização do Cardápio Digital pausada!',
              failed: 'Erro ao desconectar cardápio.',
            }),
        }}
      >
        {status.data.connected ? (
          <>
            A sincronização do Cardápio Digital está <strong>ATIVA</strong>. Clientes podem realizar pedidos e
            sincronizar o catálogo.
          </>
        ) : (
          'O servidor do Cardápio Digital não está respondendo. Se você pausar agora, o cardápio continuará pausado quando ele voltar.'
        )}
      </StoreDialog>
    );
  }
  return (
    <StoreDialog
      {...dialog}
      action={{
        label: 'Conectar / Ativar Cardápio',
        variant: 'success',
        run: () =>
          change(true, {
            done: 'Sincronização do Cardápio Digital retomada!',
            failed: 'Erro ao conectar cardápio.',
          }),
      }}
    >
      A sincronização e os pedidos online estão <strong>PAUSADOS</strong>. Seu cardápio digital constará como fechado.
    </StoreDialog>
  );
}
