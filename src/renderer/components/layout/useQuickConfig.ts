import { orThrow, orToast } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import { useRequest } from '@renderer/lib/useRequest';
import { toast } from '@renderer/ui';
import type { ConfigurationChanges } from '@shared/channels/ai';
import { IpcChannel } from '@shared/types/ipc.types';
import { useEffect, useState } from 'react';

export interface QuickConfig {
  /** True if the AI attendant answers customers on WhatsApp. */
  aiEnabled: boolean;
  /** True if new orders of all sales channels are confirmed automatically. */
  autoConfirm: boolean;
  autoPrint: boolean;
  autoPrintKitchen: boolean;
}

/** The state of the switches in the header's quick settings, and a function that flips one of them. */
export function useQuickConfig() {
  const { invoke } = useIpc();
  const restaurant = useRequest(IpcChannel.RESTAURANT_GET, [], { reloadOn: ['restaurant:updated'] });
  const configuration = useRequest(IpcChannel.AI_GET_CONFIG, [], { reloadOn: ['settings:updated'] });
  // The new state of the switches that were just pressed. They show it at once, before the back end has stored it.
  const [switched, setSwitched] = useState<Partial<QuickConfig>>({});

  const { reload: reloadRestaurant } = restaurant;
  const { reload: reloadConfiguration } = configuration;
  useEffect(() => {
    const reload = () => void Promise.all([reloadRestaurant(), reloadConfiguration()]);
    window.addEventListener('config-updated', reload);
    return () => window.removeEventListener('config-updated', reload);
  }, [reloadRestaurant, reloadConfiguration]);

  const ready = restaurant.data !== undefined && configuration.data !== undefined;
  const quickConfig: QuickConfig = {
    aiEnabled: restaurant.data?.aiEnabled === true,
    autoConfirm: configuration.data?.global_auto_confirm ?? false,
    autoPrint: (configuration.data?.global_auto_print ?? 'none') !== 'none',
    autoPrintKitchen: configuration.data?.global_auto_print_kitchen ?? false,
    ...switched,
  };

  async function write(key: keyof QuickConfig, value: boolean): Promise<unknown> {
    const configure = (changes: ConfigurationChanges) => orThrow(invoke(IpcChannel.AI_UPDATE_CONFIG, changes));
    switch (key) {
      case 'aiEnabled':
        return orThrow(invoke(IpcChannel.RESTAURANT_UPDATE, { aiEnabled: value }));
      case 'autoConfirm':
        await configure({ global_auto_confirm: value });
        // The back end refuses this request if no iFood store is connected. Staff needn't see that error, so the answer
        // is ignored.
        await invoke(IpcChannel.IFOOD_UPDATE_SETTINGS, { settings: { autoConfirm: value } });
        return;
      case 'autoPrint':
        await configure({ global_auto_print: value });
        return orThrow(invoke(IpcChannel.PRINTER_SAVE_SETTINGS, { autoPrint: value }));
      case 'autoPrintKitchen':
        return configure({ global_auto_print_kitchen: value });
    }
  }

  async function toggleSetting(key: keyof QuickConfig): Promise<void> {
    // Ignore the press if the settings aren't loaded yet, or if the last press on this switch isn't stored yet.
    if (!ready || key in switched) return;
    const value = !quickConfig[key];
    setSwitched((last) => ({ ...last, [key]: value }));
    const id = 'quick-config';
    const answer = await orToast(write(key, value), 'Erro ao atualizar configuração', { id });
    if (answer !== false) toast.success('Configuração atualizada', { id });
    // Load the settings again even after a failure. Some switches store two settings, and the first one may have been
    // stored.
    await Promise.all([reloadRestaurant(), reloadConfiguration()]);
    setSwitched(({ [key]: _written, ...others }) => others);
  }

  return { quickConfig, toggleSetting };
}
