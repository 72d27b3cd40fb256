import { errorText } from '@renderer/lib';
import { ipcClient } from '@renderer/lib/ipc';

import { complain, say } from '../../components/Menu/notices';

export async function copyMenuLink() {
  try {
    const { slug, address } = await ipcClient.invoke('license:getSlug');
    if (!slug || !address) return complain('O link do cardápio digital ainda não está disponível.');
    await navigator.clipboard.writeText(address);
    say('Link do Cardápio copiado para a área de transferência!');
  } catch (error) {
    complain(`Erro ao copiar o link do cardápio: ${errorText(error)}`);
  }
}
