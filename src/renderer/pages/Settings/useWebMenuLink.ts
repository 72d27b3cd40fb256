import { rethrowWithPrefix, orReason } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import { useRequest } from '@renderer/lib/useRequest';
import { useConfirmStore } from '@renderer/stores/confirm-store';
import { toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';

/**
 * Returns the web menu's link (`address`) and `renew`, which replaces it. `address` is undefined while loading, or if
 * there is no link.
 */
export function useWebMenuLink() {
  const { invoke } = useIpc();
  const confirm = useConfirmStore((state) => state.confirm);
  const { data, reload } = useRequest('license:getSlug', []);

  /** Requests a new link with the restaurant's current name in it. The old link stops working at once. */
  async function renew(restaurantName: string) {
    if (!restaurantName) {
      toast.error('Informe o nome do restaurante antes de atualizar o link.');
      return;
    }
    const confirmed = await confirm({
      title: 'Atualizar Link do Cardápio?',
      description:
        'Tem certeza que deseja atualizar o link personalizado do seu cardápio digital? Os QR Codes impressos e links compartilhados anteriormente deixarão de funcionar imediatamente.',
      confirmText: 'Confirmar e Atualizar',
      variant: 'warning',
    });
    if (!confirmed) return;

    const id = 'menu-link';
    toast.loading('Atualizando link do cardápio...', { id });
    const request = invoke(IpcChannel.LICENSE_UPDATE_SLUG, { restaurantName }).catch(
      rethrowWithPrefix('Erro de conexão ao atualizar link.'),
    );
    if (!(await orReason(request, 'Erro ao atualizar link do cardápio', { id }))) return;
    toast.success('Link do cardápio atualizado com sucesso!', { id });
    await reload();
  }

  return { address: (data?.slug && data.address) || undefined, renew };
}
