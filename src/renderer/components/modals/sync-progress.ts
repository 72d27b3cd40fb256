import type { IpcClient } from '@renderer/lib/ipc';
import { toast } from '@renderer/ui/toast';
import type { SyncProgress, SyncProviderName } from '@shared/channels/catalog-sync';
import { BookOpen, type LucideIcon, ShoppingBag, Store } from 'lucide-react';

const SHOWN_AFTER_END_MS = 5000;

export const SYNC_PROVIDERS: Record<SyncProviderName, { title: string; tint: string; icon: LucideIcon }> = {
  '99food': { title: '99Food', tint: 'tint-warning', icon: Store },
  ifood: { title: 'iFood', tint: 'tint-source-ifood', icon: ShoppingBag },
  digitalMenu: { title: 'Cardápio Digital', tint: 'tint-source-cardapio', icon: BookOpen },
};

export type SyncEntries = Partial<Record<SyncProviderName, SyncProgress>>;

/** Passes the progress of menu uploads to `setEntries`. Returns a function that stops this. */
export function followSync(
  on: IpcClient['on'],
  setEntries: (change: (entries: SyncEntries) => SyncEntries) => void,
): () => void {
  const timers = new Set<ReturnType<typeof setTimeout>>();

  const receive = (eventProvider: SyncProviderName) => (progress: SyncProgress) => {
    const provider = progress.provider ?? eventProvider;
    if (progress.isQuiet || !Object.hasOwn(SYNC_PROVIDERS, provider)) return;
    setEntries((entries) => ({ ...entries, [provider]: progress }));
    if (progress.inProgress) return;
    announceEnd(provider, progress);
    const timer = setTimeout(() => {
      timers.delete(timer);
      setEntries((entries) => {
        const { [provider]: current, ...others } = entries;
        return current === progress ? others : entries;
      });
    }, SHOWN_AFTER_END_MS);
    timers.add(timer);
  };

  const stops = [
    on('99food:syncProgress', receive('99food')),
    on('ifood:syncProgress', receive('ifood')),
    on('digitalMenu:syncProgress', receive('digitalMenu')),
  ];
  return () => {
    stops.forEach((stop) => stop());
    timers.forEach(clearTimeout);
  };
}

/** Each platform has one toast id, so that a new toast replaces the platform's last one. */
export const syncNotice = (provider: SyncProviderName) => ({ id: `sync-${provider}` });

function announceEnd(provider: SyncProviderName, { success, error }: SyncProgress): void {
  const { title } = SYNC_PROVIDERS[provider];
  if (success) toast.success(`${title}: sincronização concluída com sucesso!`, syncNotice(provider));
  else if (error) toast.error(`Erro no ${title}: ${error}`, syncNotice(provider));
}
