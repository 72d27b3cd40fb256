import { useIpc } from '@renderer/lib/ipc';
import { useRequest } from '@renderer/lib/useRequest';
import { toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { useRef, useState } from 'react';

const POLL_MS = 15_000;

/** The status of the main printer, and a function to reconnect it. */
export function usePrinter() {
  const { invoke } = useIpc();
  const status = useRequest(IpcChannel.PRINTER_STATUS, [], { every: POLL_MS });
  const [connecting, setConnecting] = useState(false);
  const running = useRef(false);

  async function reconnect(): Promise<void> {
    if (running.current) return;
    running.current = true;
    setConnecting(true);
    const id = 'printer';
    toast.info('Tentando conectar com a impressora...', { id });
    try {
      const config = await invoke(IpcChannel.PRINTER_GET_CONFIG);
      if (!config?.portPath) {
        toast.error('Nenhuma impressora configurada', { id });
        return;
      }
      const { portPath, baudRate, type, characterSet } = config;
      if (await invoke(IpcChannel.PRINTER_CONNECT, { portPath, baudRate, type, characterSet })) {
        toast.success('Impressora conectada!', { id });
        await status.reload();
      } else {
        toast.error('Não foi possível conectar. Verifique o cabo e o status da impressora.', { id });
      }
    } catch (error) {
      console.error('Erro ao reconectar impressora:', error);
      toast.error('Erro ao reconectar impressora', { id });
    } finally {
      running.current = false;
      setConnecting(false);
    }
  }

  return { online: !status.error && status.data?.connected === true, connecting, reconnect };
}
