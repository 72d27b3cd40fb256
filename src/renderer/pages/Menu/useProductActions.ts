import { rethrowWithPrefix, orReason, orThrow, orToast, useIpc } from '@renderer/lib';
import { useConfirmStore } from '@renderer/stores/confirm-store';
import type { ProductDetails } from '@shared/channels/menu';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Product } from '@shared/types/records';
import type { Changes } from '@shared/utils/changes';

import { showError, showSuccess } from '../../components/Menu/notices';
import type { ProductFields } from './components/product-form';
import { useQuickEditStore } from './quick-edits';

const NOT_SAVED = 'Erro ao salvar produto. Verifique se o Código PDV já existe.';

export function useProductActions(reload: () => Promise<void>) {
  const { invoke } = useIpc();
  const confirm = useConfirmStore((store) => store.confirm);
  const { setProductField, dropFields, forgetProduct } = useQuickEditStore.getState();

  /** Loads a product for its dialog, with the unsaved changes from the product table. */
  async function read(id: number): Promise<ProductDetails | null> {
    const product = await orToast(invoke(IpcChannel.MENU_GET_PRODUCT, id), 'Erro ao abrir produto');
    if (product === null) {
      showError('Este produto não existe mais.');
      void reload();
    }
    return product ? { ...product, ...useQuickEditStore.getState().pendingChanges.get(id) } : null;
  }

  async function create(product: ProductFields): Promise<boolean> {
    if (!(await orReason(invoke(IpcChannel.MENU_CREATE_PRODUCT, product), NOT_SAVED))) return false;
    showSuccess('Produto criado com sucesso!');
    void reload();
    return true;
  }

  async function update(id: number, changes: Changes<ProductFields>): Promise<boolean> {
    const edited = { ...useQuickEditStore.getState().pendingChanges.get(id), ...changes };
    const saved = await orReason(invoke(IpcChannel.MENU_UPDATE_PRODUCT, { id, ...edited }, 'changes'), NOT_SAVED);
    if (saved === false) return false;
    dropFields(id, edited);
    if (saved === null) showError('Este produto não existe mais.');
    else showSuccess('Produto atualizado com sucesso!');
    void reload();
    return true;
  }

  async function remove({ id, name }: Product): Promise<boolean> {
    const confirmed = await confirm({
      title: 'Excluir Produto',
      description: `Tem certeza de que deseja excluir o produto "${name}"? Esta ação não poderá ser desfeita.`,
      confirmText: 'Excluir',
      cancelText: 'Cancelar',
      variant: 'danger',
    });
    if (!confirmed) return false;
    const failure = 'Erro ao excluir produto.';
    const deletion = orThrow(invoke(IpcChannel.MENU_DELETE_PRODUCT, id)).catch(rethrowWithPrefix(failure));
    if (!(await orReason(deletion, failure))) return false;
    forgetProduct(id);
    void reload();
    showSuccess('Produto excluído');
    return true;
  }

  async function setAvailable(productIds: number[], active: boolean): Promise<boolean> {
    const verb = active ? 'disponibilizar' : 'indisponibilizar';
    const confirmed = await confirm({
      title: active ? 'Disponibilizar Produtos' : 'Indisponibilizar Produtos',
      description: `Deseja ${verb} os ${productIds.length} produtos selecionados no sistema, cardápio digital, iFood e 99Food?`,
      confirmText: active ? 'Disponibilizar' : 'Indisponibilizar',
      cancelText: 'Cancelar',
      variant: active ? 'success' : 'warning',
    });
    if (!confirmed) return false;
    const failure = 'Erro ao atualizar produtos.';
    const request = invoke(IpcChannel.IFOOD_ADJUST_PRODUCTS_STATUS, { productIds, active });
    const done = await orReason(request.catch(rethrowWithPrefix(failure)), failure);
    if (done) showSuccess(`Produtos ${active ? 'disponibilizados' : 'indisponibilizados'} com sucesso!`);
    // Reload after a failure, too: someone may have deleted a product on another screen.
    void reload();
    return Boolean(done);
  }

  async function move(productIds: number[], categoryId: number): Promise<boolean> {
    const changes = productIds.map((id) => ({ id, categoryId }));
    const request = invoke(IpcChannel.MENU_BATCH_QUICK_UPDATE, changes).catch(
      rethrowWithPrefix('Erro ao conectar para alterar categoria.'),
    );
    if (!(await orReason(request, 'Erro ao alterar categoria dos produtos.'))) return false;
    showSuccess('Categoria dos produtos alterada com sucesso!');
    void reload();
    return true;
  }

  async function changeImage(id: number) {
    const imagePath = await orToast(invoke('app:uploadImage', 'products'), 'Erro ao selecionar imagem');
    if (imagePath) setProductField(id, 'imagePath', imagePath);
  }

  return { read, create, update, remove, setAvailable, move, changeImage };
}
