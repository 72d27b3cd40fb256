import { isDesktop } from '@renderer/lib/desktop';
import { useIpc } from '@renderer/lib/ipc';
import { useUpdateStore } from '@renderer/stores/update-store';
import { IpcChannel } from '@shared/types/ipc.types';
import { useEffect } from 'react';

/** Looks once for a newer version of the program, and follows its download. */
export function useUpdateCheck(): void {
  const { invoke, on } = useIpc();

  useEffect(() => {
    const { status, setStatus, setLatestVersion, setProgress } = useUpdateStore.getState();
    const stop = on('system:updateProgress', setProgress);
    // Only the hub's own window can install anything.
    if (isDesktop() && status !== 'downloading' && status !== 'ready') {
      setStatus('checking');
      invoke(IpcChannel.SYSTEM_CHECK_UPDATE).then(
        ({ hasUpdate, latestVersion }) => {
          setLatestVersion(latestVersion || '1.0.0');
          setStatus(hasUpdate ? 'available' : 'idle');
        },
        () => setStatus('error'),
      );
    }
    return stop;
  }, [invoke, on]);
}
