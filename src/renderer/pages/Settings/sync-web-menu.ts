import { isFailure } from '@renderer/lib/errors';
import { ipcClient } from '@renderer/lib/ipc';
import { toast } from '@renderer/ui';

/** Brings what has just been saved to the web menu, and says how far it got: "Configurações salvas" begins the text. */
export async function syncWebMenu(saved: string): Promise<void> {
  if (await upload()) {
    toast.success(`${saved} e sincronizadas!`);
    return;
  }
  toast.warning(`${saved}, mas ainda não sincronizadas`, {
    description: 'O cardápio digital mostra os dados anteriores até o próximo envio, que será feito automaticamente.',
    duration: 8000,
  });
}

async function upload(): Promise<boolean> {
  try {
    return !isFailure(await ipcClient.invoke('menu:syncOnline'));
  } catch (error) {
    console.error('Erro ao sincronizar o cardápio digital:', error);
    return false;
  }
}
