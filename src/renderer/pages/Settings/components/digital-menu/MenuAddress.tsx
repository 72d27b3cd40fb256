/*
 * Fetches the menu's address and its connection status separately, so the card can appear before
 * either has arrived. The address feeds the text and the copy and open buttons, and the status
 * feeds the badge in the title. Uploading the menu ends with a fresh read of the status.
 */
import { isDesktop, orToast, useIpc, useRequest } from '@renderer/lib';
import { Badge, Button, Card, toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { Check, CloudUpload, Copy, ExternalLink } from 'lucide-react';
import { useEffect, useState } from 'react';

const COPIED_MS = 2000;

/** Shows the link to the restaurant's web menu, with buttons to copy the link and to upload the current menu. */
export function MenuAddress() {
  const { invoke } = useIpc();
  // Undefined until the request has delivered an address. Until then the card shows a waiting
  // text, and `open` and `copy` do nothing.
  const address = useRequest('license:getSlug', []).data?.address;
  const status = useRequest(IpcChannel.DIGITAL_MENU_GET_STATUS, [], { every: 30_000 });
  // The time of the last copy, or 0 when the button should show its normal label. A time, unlike a
  // boolean, changes with a second copy, which restarts the effect: after copies at 0 and 1.5
  // seconds, the first timer is cancelled and the label returns at 3.5 seconds.
  const [copiedAt, setCopiedAt] = useState(0);
  useEffect(() => {
    if (!copiedAt) return;
    const timer = setTimeout(() => setCopiedAt(0), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copiedAt]);

  function open() {
    if (!address) return;
    if (isDesktop()) void invoke('common:openExternalUrl', address);
    else window.open(address);
  }

  async function copy() {
    if (!address) return;
    try {
      // The browser can refuse access to the clipboard, which rejects the promise. The early
      // return then keeps the button from showing 'Copiado!'.
      await navigator.clipboard.writeText(address);
    } catch {
      toast.error('Não foi possível copiar. Selecione o link e copie com Ctrl+C.');
      return;
    }
    setCopiedAt(Date.now());
    toast.success('Link do cardápio copiado!');
  }

  async function sync() {
    const uploaded = await orToast(invoke('menu:syncOnline'), 'Erro ao sincronizar na nuvem');
    if (uploaded) toast.success('Cardápio, cupons e notificações sincronizados com a nuvem!');
    // Runs after a failed upload as well, so the badge doesn't have to wait for the next periodic
    // request.
    await status.reload();
  }

  return (
    <Card
      title={
        <span className="flex flex-wrap items-center gap-2">
          Cardápio Digital Web (PWA)
          {status.data && <Presence {...status.data} />}
        </span>
      }
      description="Link público de autoatendimento para delivery, retirada e pedidos na mesa via QR Code."
      actions={
        <Button icon={CloudUpload} onClick={sync}>
          Sincronizar Nuvem
        </Button>
      }
    >
      <div className="flex flex-wrap items-center gap-2">
        <p className="border-line bg-sunken min-w-0 flex-1 basis-64 rounded-md border px-3 py-2.5 font-mono text-sm break-all select-all">
          {address ?? 'Gerando link do cardápio...'}
        </p>
        <Button icon={copiedAt ? Check : Copy} onClick={copy}>
          {copiedAt ? 'Copiado!' : 'Copiar Link'}
        </Button>
        <Button variant="primary" icon={ExternalLink} onClick={open}>
          Abrir Cardápio
        </Button>
      </div>
    </Card>
  );
}

function Presence({ active, connected }: { active: boolean; connected: boolean }) {
  // Being paused takes precedence: with `active: false` and `connected: true` the badge still says
  // 'Pausado'.
  if (!active) return <Badge tone="warning">Pausado</Badge>;
  return connected ? <Badge tone="success">Online</Badge> : <Badge>Sem conexão</Badge>;
}
