/*
 * Shows the state of the local server and a card with a QR code for each way of opening the
 * program from another device. One polled request supplies the address, port, running flag and
 * URLs, and these flow down to Device and OpenButton. Until the first answer arrives, the same
 * layout is drawn with empty URLs and detecting texts.
 */
import { OpenKitchenButton } from '@renderer/components/shared/OpenKitchenButton';
import { QRCodeDisplay } from '@renderer/components/shared/QRCodeDisplay';
import { cn } from '@renderer/lib/cn';
import { useRequest } from '@renderer/lib/useRequest';
import { Badge, Button, type ButtonVariant, Card, IconButton } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { ChefHat, type LucideIcon, MonitorSmartphone, RefreshCw, Smartphone, Utensils } from 'lucide-react';
import type { ReactNode } from 'react';

/** Shows the URLs at which phones, kitchen displays and remote counters open ZarnFood, as QR codes. */
export default function NetworkTab() {
  // Repeats the request every 30 seconds (30_000 ms), so a changed network address reaches the QR
  // codes while the tab stays open. The refresh button uses the same request through reload.
  const { data: status, loading, reload } = useRequest(IpcChannel.NETWORK_GET_STATUS, [], { every: 30_000 });
  // The status is undefined before the first answer. The empty object lets the destructuring
  // succeed then, with running false and the other values undefined.
  const { ip, port, running = false, urls } = status ?? {};
  // The Android card builds its URL from ip and port, while the other cards take theirs from urls.
  // Without an ip it passes an empty string, so the text "undefined" can't end up in a QR code.
  return (
    <Card
      title="Redes & Dispositivos Conectados"
      description="Gerencie o servidor local e conecte os dispositivos (celulares de garçons, telas de cozinha e tablets de atendimento) escaneando os códigos QR abaixo."
    >
      <div className="bg-sunken mb-5 flex flex-wrap items-center gap-x-4 gap-y-2 rounded-lg px-4 py-2">
        <p className="flex-1">
          <span className="text-muted">Endereço IP Local:</span>{' '}
          <strong className="font-mono whitespace-nowrap select-text">{ip || 'Detectando...'}</strong>
        </p>
        <Badge tone={running ? 'success' : 'neutral'}>
          <span className={cn('size-2 rounded-full bg-current', running && 'animate-pulse')} />
          {running ? 'SERVIDOR LOCAL ATIVO' : 'SERVIDOR DETECTANDO'}
        </Badge>
        <IconButton icon={RefreshCw} label="Atualizar" loading={loading} onClick={reload} />
      </div>
      <div className="grid gap-3 *:min-w-0 sm:grid-cols-2 xl:grid-cols-4">
        <Device
          highlighted
          icon={Smartphone}
          title="App Mobile (Android)"
          caption="ZARNCOMANDA"
          url={ip ? `http://${ip}:${port}` : ''}
        >
          <p className="text-muted text-center text-sm">
            Abra o App <strong className="text-ink">ZarnComanda</strong> no celular e escaneie este QR Code para parear
            instantaneamente.
          </p>
        </Device>
        <Device icon={Utensils} title="Comanda Web" caption="FRENTE DE ATENDIMENTO" url={urls?.comanda}>
          <OpenButton url={urls?.comanda}>Abrir Comanda</OpenButton>
        </Device>
        <Device icon={ChefHat} title="Monitor de Cozinha" caption="SISTEMA DE KANBAN" url={urls?.kitchen}>
          <OpenKitchenButton className="w-full">Abrir Cozinha</OpenKitchenButton>
        </Device>
        <Device icon={MonitorSmartphone} title="PDV Web Remoto" caption="CAIXA / ATENDIMENTO" url={urls?.pdvremoto}>
          <OpenButton url={urls?.pdvremoto} variant="primary">
            Acessar PDV
          </OpenButton>
        </Device>
      </div>
    </Card>
  );
}

interface DeviceProps {
  icon: LucideIcon;
  title: string;
  caption: string;
  /**
   * May be missing, because the tab renders before the server's URLs are known.
   */
  url?: string;
  highlighted?: boolean;
  /** Shown below the QR code. */
  children: ReactNode;
}

/**
 * The icon is renamed to Icon because JSX treats a lower-case tag as an HTML element. A missing
 * url becomes an empty string, so QRCodeDisplay gets a string in both cases. The mt-auto class
 * pushes the children to the bottom, which lines up the buttons of cards in the same row.
 */
function Device({ icon: Icon, title, caption, url = '', highlighted, children }: DeviceProps) {
  return (
    <section
      className={cn(
        'border-line flex flex-col items-center gap-4 rounded-lg border p-3',
        highlighted && 'border-brand bg-brand/5',
      )}
    >
      <h3 className="flex min-h-12 items-center gap-2 font-bold">
        <Icon aria-hidden className="text-brand size-5" />
        {title}
      </h3>
      <QRCodeDisplay url={url} label={caption} size={150} />
      <div className="mt-auto w-full">{children}</div>
    </section>
  );
}

interface OpenButtonProps {
  /**
   * May be missing for the same reason as in Device; the button is shown all the same.
   */
  url?: string;
  variant?: ButtonVariant;
  children: string;
}

/**
 * A click does nothing until the URL is known. The rest holds children and, if given, variant;
 * when no variant is passed the property is absent, so Button uses its own default.
 */
const OpenButton = ({ url, ...rest }: OpenButtonProps) => (
  <Button fullWidth onClick={() => url && window.open(url)} {...rest} />
);
