import { cn } from '@renderer/lib/cn';
import { useRequest } from '@renderer/lib/useRequest';
import { Button, IconButton, Spinner, toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { Check, Copy, RefreshCw } from 'lucide-react';
import { useEffect, useState } from 'react';

interface QRCodeDisplayProps {
  /** The URL in the QR code. Empty until it is known. */
  url: string;
  label?: string;
  size?: number;
  /** True if the URL is also shown as text, with a button to copy it. */
  showUrl?: boolean;
}

export function QRCodeDisplay({ url, label, size = 200, showUrl = true }: QRCodeDisplayProps) {
  const picture = useRequest(IpcChannel.NETWORK_GENERATE_QR_CODE, url ? [{ url }] : null, { keepPrevious: true });
  return (
    <figure className="flex w-full flex-col items-center gap-3">
      {label && <figcaption className="text-muted text-xs font-bold">{label}</figcaption>}
      <span className="relative flex items-center justify-center" style={{ width: size, height: size }}>
        {picture.data && (
          <img
            src={picture.data}
            alt="QR Code"
            className={cn('size-full rounded-md', picture.loading && 'opacity-40')}
          />
        )}
        {(picture.loading || !picture.data) && <Spinner className="text-brand absolute size-8" />}
      </span>
      {showUrl && (
        <>
          <p className="bg-sunken min-h-9 w-full rounded-md px-2 py-1.5 text-center font-mono text-xs break-all select-text">
            {url}
          </p>
          <span className="flex items-center gap-1">
            <CopyButton text={url} />
            <IconButton size="sm" icon={RefreshCw} label="Gerar novamente" onClick={picture.reload} />
          </span>
        </>
      )}
    </figure>
  );
}

function CopyButton({ text }: { text: string }) {
  const [isCopied, setIsCopied] = useState(false);
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setIsCopied(false), 2000);
    return () => clearTimeout(timer);
  }, [isCopied]);

  async function copy() {
    try {
      await navigator.clipboard.writeText(text);
      setIsCopied(true);
    } catch {
      // Browsers let only HTTPS pages write to the clipboard, and on the restaurant's network this page uses plain
      // HTTP.
      toast.error('Não foi possível copiar. Selecione o endereço e copie com Ctrl+C.');
    }
  }

  return (
    <Button size="sm" icon={isCopied ? Check : Copy} onClick={copy}>
      {isCopied ? 'Copiado' : 'Copiar URL'}
    </Button>
  );
}
