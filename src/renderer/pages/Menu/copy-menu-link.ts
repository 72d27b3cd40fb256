/*
 * Copies the address of the digital menu to the clipboard and reports the outcome in a notice.
 * Failures of the request or the clipboard are caught here, so callers needn't handle them.
 */
import { errorText } from '@renderer/lib';
import { ipcClient } from '@renderer/lib/ipc';

import { showError, showSuccess } from '../../components/Menu/notices';

export async function copyMenuLink() {
  try {
    const { slug, address } = await ipcClient.invoke('license:getSlug');
    if (!slug || !address) return showError('O link do cardápio digital ainda não está disponível.');
    await navigator.clipboard.writeText(address);
    showSuccess('Link do Cardápio copiado para a área de transferência!');
  } catch (error) {
    showError(`Erro ao copiar o link do cardápio: ${errorText(error)}`);
  }
}
