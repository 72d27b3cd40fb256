import { usePending } from '@renderer/ui';
import type { WhatsAppStatus } from '@shared/channels/zarnzap';
import { IpcChannel } from '@shared/types/ipc.types';
import { useEffect, useState } from 'react';

import { isFailure, orToast } from './errors';
import { type IpcClient, useIpc } from './ipc';

const POLL_MS = 3_000;

interface Pairing {
  status: WhatsAppStatus | 'NOT_RUNNING';
  /** The QR code to scan with the restaurant's phone, as an image URL. */
  qrCode?: string;
  /** True if WhatsApp has disconnected the restaurant's phone from ZarnFood, and staff haven't connected it again. */
  isUnlinked?: boolean;
}

const isDown = (pairing: Pairing | undefined) =>
  pairing?.status === 'DISCONNECTED' || pairing?.status === 'NOT_RUNNING';

/** Polls the status of ZarnFood's connection to WhatsApp, and starts the connection if it isn't running. */
export function useWhatsAppPairing() {
  const { invoke } = useIpc();
  const [pairing, setPairing] = useState<Pairing>();
  // True if WhatsApp was down in two polls in a row. One poll alone isn't a failure, because the back end reconnects
  // automatically.
  const [failed, setFailed] = useState(false);
  const [starting, start] = usePending(() => startClient(invoke));
  const [round, setRound] = useState(0);

  useEffect(() => {
    let isCancelled = false;
    let timer: ReturnType<typeof setTimeout>;
    let last: Pairing | undefined;

    async function poll() {
      const next = await readPairing(invoke, last);
      if (isCancelled) return;
      if (next) {
        setPairing(next);
        setFailed(isDown(last) && isDown(next));
        if (next.status === 'NOT_RUNNING' && last?.status !== 'NOT_RUNNING') start();
        last = next;
      }
      timer = setTimeout(() => void poll(), POLL_MS);
    }

    void poll();
    return () => {
      isCancelled = true;
      clearTimeout(timer);
    };
  }, [invoke, start, round]);

  /** Asks for the status at once, without waiting for the next poll. */
  function reload() {
    setPairing(undefined);
    setRound(round + 1);
  }

  return { ...pairing, failed, starting, start, reload };
}

async function readPairing(invoke: IpcClient['invoke'], last: Pairing | undefined): Promise<Pairing | undefined> {
  try {
    const access = await invoke(IpcChannel.ZARNZAP_GET_TOKEN);
    if (isFailure(access) || !access.token) return { status: 'NOT_RUNNING' };
    const session = await invoke(IpcChannel.ZARNZAP_GET_SESSION_STATUS, access.token);
    if (isFailure(session)) return undefined;
    if (session.status === 'CONNECTED') {
      if (last?.status !== 'CONNECTED') await invoke(IpcChannel.ZARNZAP_SAVE_TOKEN_AND_CONFIG, access.token);
      return { status: session.status };
    }
    const code = await invoke(IpcChannel.ZARNZAP_GET_QRCODE, access.token);
    return {
      status: session.status,
      qrCode: isFailure(code) ? undefined : code.qrcode,
      isUnlinked: session.unlinkedAt !== null,
    };
  } catch (error) {
    console.error('Erro no polling do WhatsApp:', error);
    return { status: 'NOT_RUNNING' };
  }
}

/** Starts the WhatsApp client. A toast shows a failure, and the polled status shows whether the client is running. */
async function startClient(invoke: IpcClient['invoke']): Promise<void> {
  await orToast(invoke(IpcChannel.ZARNZAP_DOWNLOAD_AND_OPEN), 'Erro ao iniciar WhatsApp');
}
