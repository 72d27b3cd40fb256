import { usePending } from '@renderer/ui';
import type { WhatsAppStatus } from '@shared/channels/zarnzap';
import { IpcChannel } from '@shared/types/ipc.types';
import { useEffect, useState } from 'react';

import { isFailure, orToast } from './errors';
import { type IpcClient, useIpc } from './ipc';

const POLL_MS = 3_000;

interface Pairing {
  status: WhatsAppStatus | 'NOT_RUNNING';
  /** The code to be scanned, as an image. */
  qrCode?: string;
  /** WhatsApp has ended the last one, and nobody here has seen to it. */
  isUnlinked?: boolean;
}

const isDown = (pairing: Pairing | undefined) =>
  pairing?.status === 'DISCONNECTED' || pairing?.status === 'NOT_RUNNING';

/** Watches the connection to WhatsApp, and starts the client once by itself if it doesn't answer. */
export function useWhatsAppPairing() {
  const { invoke } = useIpc();
  const [pairing, setPairing] = useState<Pairing>();
  // Each look makes it try again: only a second one that finds it down says that it can't be had now.
  const [failed, setFailed] = useState(false);
  const [starting, start] = usePending(() => startClient(invoke));
  const [round, setRound] = useState(0);

  useEffect(() => {
    let left = false;
    let timer: ReturnType<typeof setTimeout>;
    let last: Pairing | undefined;

    async function poll() {
      const next = await readPairing(invoke, last);
      if (left) return;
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
      left = true;
      clearTimeout(timer);
    };
  }, [invoke, start, round]);

  /** Looks again at once. */
  function reload() {
    setPairing(undefined);
    setRound(round + 1);
  }

  return { ...pairing, failed, starting, start, reload };
}

/** Undefined when nothing can be said about it now. */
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

/** Whether it worked shows in the status. */
async function startClient(invoke: IpcClient['invoke']): Promise<void> {
  await orToast(invoke(IpcChannel.ZARNZAP_DOWNLOAD_AND_OPEN), 'Erro ao iniciar WhatsApp');
}
