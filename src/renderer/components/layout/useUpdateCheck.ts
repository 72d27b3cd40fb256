import { isDesktop } from '@renderer/lib/desktop';
import { useIpc } from '@renderer/lib/ipc';
import { useUpdateStore } from '@renderer/stores/update-store';
import { toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { useEffect } from 'react';

/** Checks for a new version of the program at the start, and again when ZarnFood's cloud reports another version. */
export function useUpdateCheck(): void {
  const { invoke, on } = useIpc();

  useEffect(() => {
    const { setStatus, setLatestVersion, setProgress, setIgnored } = useUpdateStore.getState();
    const check = (tell?: (version: string) => void) => {
      const { status } = useUpdateStore.getState();
      // Only the program's own window can install an update, not a browser on the network.
      if (!isDesktop() || status === 'downloading' || status === 'ready') return;
      setStatus('checking');
      invoke(IpcChannel.SYSTEM_CHECK_UPDATE).then(
        ({ hasUpdate, latestVersion }) => {
          setLatestVersion(latestVersion || '1.0.0');
          if (hasUpdate) tell?.(latestVersion);
          setStatus(hasUpdate ? 'available' : 'idle');
        },
        () => setStatus('error'),
      );
    };
    /** Announces a new version with a toast, whose button opens the update dialog. */
    const tell = (version: string) => {
      setIgnored(true); // keeps the update dialog closed, because it could interrupt a sale
      const action = { label: 'Atualizar', onClick: () => setIgnored(false) };
      toast.info(`ZarnFood ${version} está pronta!`, { id: 'update', duration: Infinity, action });
    };
    check();
    const stops = [on('system:updateProgress', setProgress), on('system:versionKnown', () => check(tell))];
    return () => stops.forEach((stop) => stop());
  }, [invoke, on]);
}
