import { errorText } from '@renderer/lib';
import { ipcClient } from '@renderer/lib/ipc';
import { toast } from '@renderer/ui';
import { SHARED_CONFIG } from '@shared/constants';

export async function copyMenuLink() {
  try {
    const { slug } = await ipcClient.invoke('license:getSlug');
    if (!slug) return toast.error('O link do cardápio digital ainda não está disponível.');
    await navigator.clipboard.writeText(`${SHARED_CONFIG.CARDAPIO_URL}/cardapio/${slug}`);
    toast.success('Link do Cardápio copiado para a área de transferência!');
  } catch (error) {
    toast.error(`Erro ao copiar o link do cardápio: ${errorText(error)}`);
  }
}
