/*
 * Gives the menu page its actions for creating, renaming, deleting and switching categories. Each
 * sends a request, shows a notice about the outcome and then reloads the menu, so the page shows
 * the stored state rather than a local guess. Deleting and switching ask for confirmation first
 * and do nothing without it.
 */
import { rethrowWithPrefix, orReason, orThrow, useIpc } from '@renderer/lib';
import { useConfirmStore } from '@renderer/stores/confirm-store';
import type { CategorySummary } from '@shared/channels/menu';
import type { CategoryFormValues } from '@shared/schemas/menu';
import { IpcChannel } from '@shared/types/ipc.types';

import { showSuccess } from '../../components/Menu/notices';
import type { MenuData } from './useMenu';

export function useCategoryActions({ selectedCategory, reload, reloadWithoutSelection }: MenuData) {
  const { invoke } = useIpc();
  const confirm = useConfirmStore((store) => store.confirm);

  async function create(category: CategoryFormValues): Promise<boolean> {
    const created = await orReason(invoke(IpcChannel.MENU_CREATE_CATEGORY, category), 'Erro ao salvar categoria.');
    if (!created) return false;
    showSuccess('Categoria criada com sucesso!');
    // Isn't awaited, so the caller can close its dialog at once while the list loads.
    void reload();
    return true;
  }

  async function rename(id: number, name: string): Promise<boolean> {
    const answer = await orReason(invoke(IpcChannel.MENU_UPDATE_CATEGORY, { id, name }), 'Erro ao renomear categoria.');
    if (answer === false) return false;
    showSuccess('Nome da categoria atualizado!');
    // Awaited, unlike after creating, so the caller gets its answer after the reload has finished.
    await reload();
    return true;
  }

  async function remove(category: CategorySummary) {
    const confirmed = await confirm({
      title: 'Excluir Categoria',
      description: `Tem certeza de que deseja excluir a categoria "${category.name}"?${describeLoss(category)}`,
      confirmText: 'Excluir',
      cancelText: 'Cancelar',
      variant: 'danger',
    });
    if (!confirmed) return;
    const failure = 'Erro ao excluir categoria.';
    const deletion = orThrow(invoke(IpcChannel.MENU_DELETE_CATEGORY, category.id)).catch(rethrowWithPrefix(failure));
    if (!(await orReason(deletion, failure))) return;
    // If the deleted category was the selected one, the selection must go too, as it would point
    // to a category that no longer exists. Deleting another category keeps the selection.
    void (category.id === selectedCategory?.id ? reloadWithoutSelection() : reload());
    showSuccess('Categoria excluída');
  }

  async function setActive({ id, name }: CategorySummary, active: boolean) {
    const confirmed = await confirm({
      title: active ? 'Ativar Categoria' : 'Desativar Categoria',
      description: `Deseja ${active ? 'ativar' : 'desativar'} a categoria "${name}" e todos os seus produtos no sistema, cardápio digital, iFood e 99Food?`,
      confirmText: active ? 'Ativar' : 'Desativar',
      cancelText: 'Cancelar',
      variant: active ? 'success' : 'warning',
    });
    if (!confirmed) return;
    const change = invoke(IpcChannel.IFOOD_UPDATE_CATEGORY_STATUS, { categoryId: id, active }).catch(
      rethrowWithPrefix('Erro de conexão ao atualizar categoria.'),
    );
    if (await orReason(change, 'Erro ao alterar status da categoria.')) {
      showSuccess(`Categoria e produtos ${active ? 'ativados' : 'desativados'} com sucesso!`);
    }
    // Reload after a failure, too: someone may have deleted the category on another screen.
    await reload();
  }

  return { create, rename, remove, setActive };
}

/**
 * Describes what is deleted along with a category, as text to append to the question. One product
 * and three ingredients give "1 produto e 3 insumos", followed by the sentence about recipes. An
 * empty category gives an empty text.
 */
function describeLoss({ productCount, ingredientCount }: Pick<CategorySummary, 'productCount' | 'ingredientCount'>) {
  const products = productCount > 0 && `${productCount} ${productCount === 1 ? 'produto' : 'produtos'}`;
  const ingredients = ingredientCount > 0 && `${ingredientCount} ${ingredientCount === 1 ? 'insumo' : 'insumos'}`;
  if (!products && !ingredients) return '';
  // A count of 0 has become false above. Filtering it out keeps "e" from appearing with just one
  // part.
  const lost = [products, ingredients].filter(Boolean).join(' e ');
  const fromRecipes = ingredients ? ' Os insumos também saem das fichas técnicas que os usam.' : '';
  return `\n\nCom ela serão excluídos: ${lost}.${fromRecipes}`;
}
