import { errorText } from '@renderer/lib';
import { ipcClient } from '@renderer/lib/ipc';
import { SHARED_CONFIG } from '@shared/constants';

import { complain, say } from '../../components/Menu/notices';

export async function copyMenuLink() {
  try {
    const { slug } = await ipcClient.invoke('license:getSlug');
    if (!slug) return complain('O link do cardápio digital ainda não está disponível.');
    await navigator.clipboard.writeText(`${SHARED_CONFIG.CARDAPIO_URL}/cardapio/${slug}`);
    say('Link do Cardápio copiado para a área de transferência!');
  } catch (error) {
    complain(`Erro ao copiar o link do cardápio: ${errorText(error)}`);
  }
}
