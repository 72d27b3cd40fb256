import { isDesktop } from '@renderer/lib/desktop';
import { useIpc } from '@renderer/lib/ipc';
import { useUpdateStore } from '@renderer/stores/update-store';
import { toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { useEffect } from 'react';

/**
 * Checks for a new version of the program at the start, and again when the central server reports another version.
 */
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
    /**
     * After the start, a toast announces a new version, because the update dialog could interrupt a sale. The toast's
     * button opens the dialog.
     */
    const tell = (version: string) => {
      setIgnored(true);
      const action = { label: 'Atualizar', onClick: () => setIgnored(false) };
      toast.info(`ZarnFood ${version} está pronta!`, { id: 'update', duration: Infinity, action });
    };
    check();
    const stops = [on('system:updateProgress', setProgress), on('system:versionKnown', () => check(tell))];
    return () => stops.forEach((stop) => stop());
  }, [invoke, on]);
}
