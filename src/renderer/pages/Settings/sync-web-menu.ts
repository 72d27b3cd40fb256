import { isFailure } from '@renderer/lib/errors';
import { ipcClient } from '@renderer/lib/ipc';
import { toast } from '@renderer/ui';

/** Updates the web menu after its settings were saved, and shows a toast with the result. */
export async function syncWebMenu(savedText: string, syncedText = `${savedText} e sincronizadas!`): Promise<void> {
  const result = await upload();
  if (result !== 'late') {
    toast.success(result === 'done' ? syncedText : `${savedText}!`);
    return;
  }
  toast.warning(`${savedText}, mas ainda não estão no cardápio digital`, {
    description: 'O cardápio digital mostra os dados anteriores até o próximo envio, que será feito automaticamente.',
    duration: 8000,
  });
}

async function upload(): Promise<'done' | 'late' | 'no web menu'> {
  try {
    const answer = await ipcClient.invoke('menu:syncOnline');
    if (!isFailure(answer)) return 'done';
    return answer.code === 'web_menu_not_connected' ? 'no web menu' : 'late';
  } catch (error) {
    console.error('Erro ao sincronizar o cardápio digital:', error);
    return 'late';
  }
}
