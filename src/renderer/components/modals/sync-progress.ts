import type { IpcClient } from '@renderer/lib/ipc';
import { toast } from '@renderer/ui/toast';
import type { SyncProgress, SyncProviderName } from '@shared/channels/catalog-sync';
import { BookOpen, type LucideIcon, ShoppingBag, Store } from 'lucide-react';

const SHOWN_AFTERWARDS = 5000;

export const SYNC_PROVIDERS: Record<SyncProviderName, { title: string; tint: string; icon: LucideIcon }> = {
  '99food': { title: '99Food', tint: 'tint-warning', icon: Store },
  ifood: { title: 'iFood', tint: 'tint-source-ifood', icon: ShoppingBag },
  digitalMenu: { title: 'Cardápio Digital', tint: 'tint-source-cardapio', icon: BookOpen },
};

export type SyncEntries = Partial<Record<SyncProviderName, SyncProgress>>;

/** Keeps the latest report of each provider. One that has ended leaves a little later, unless a new pass took its place. */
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
    }, SHOWN_AFTERWARDS);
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

/** The one notice of how a pass ended. Whoever asked for it may put a better one in its place. */
export const syncNotice = (provider: SyncProviderName) => ({ id: `sync-${provider}` });

function announceEnd(provider: SyncProviderName, { success, error }: SyncProgress): void {
  const { title } = SYNC_PROVIDERS[provider];
  if (success) toast.success(`${title}: sincronização concluída com sucesso!`, syncNotice(provider));
  else if (error) toast.error(`Erro no ${title}: ${error}`, syncNotice(provider));
}
