/*
 * Shows the cash categories with a delete button for each and a form for adding one. The list and
 * the typed name belong to the parent: adding is passed up through `onAdd`, while deletion is
 * handled here, with a confirmation and then a reload of the parent's request.
 */
import { orToast, useIpc } from '@renderer/lib';
import type { RequestState } from '@renderer/lib/useRequest';
import { useConfirmStore } from '@renderer/stores/confirm-store';
import { Button, Card, IconButton, Loaded, TextInput, toast } from '@renderer/ui';
import type { CashCategory } from '@shared/channels/cash';
import { IpcChannel } from '@shared/types/ipc.types';
import { Plus, Trash2 } from 'lucide-react';

interface CashCategoriesProps {
  /**
   * The parent's own request, so a reload after a deletion here also refreshes the parent's copy.
   */
  request: RequestState<CashCategory[]>;
  /** The name in the field for a new category. */
  typed: string;
  onType: (name: string) => void;
  /**
   * Gets no name, because the parent already holds the text in `typed`. The result is ignored
   * here, so the parent must report a failure itself.
   */
  onAdd: () => Promise<unknown>;
}

/** Edits the categories that staff choose from when they put cash into the register or take it out. */
export function CashCategories({ request, typed, onType, onAdd }: CashCategoriesProps) {
  const { invoke } = useIpc();
  const confirm = useConfirmStore((store) => store.confirm);

  async function remove({ id }: CashCategory) {
    const isSure = await confirm({
      title: 'Excluir Categoria',
      description:
        'Deseja excluir esta categoria de gasto permanentemente? Movimentações antigas continuarão registradas.',
      confirmText: 'Excluir',
      variant: 'danger',
    });
    if (!isSure) return;
    const removed = await orToast(invoke(IpcChannel.CASH_CATEGORY_DELETE, { id }), 'Erro ao excluir categoria');
    // Compares with `false` and not with any falsy value, so a deletion that answers with nothing,
    // such as undefined, still goes on to the message and the reload.
    if (removed === false) return;
    toast.success('Categoria removida');
    await request.reload();
  }

  return (
    <Card
      title="Categorias de Despesa / Sangria"
      description="Cadastre motivos padronizados para retiradas (sangrias) e reforços de caixa."
    >
      <form
        className="mb-4 flex gap-2"
        onSubmit={(event) => {
          // Without this, the browser would submit the form itself and load the page again.
          event.preventDefault();
          void onAdd();
        }}
      >
        <TextInput
          aria-label="Nome da categoria"
          value={typed}
          onChange={onType}
          placeholder="Ex: Vale Funcionário, Pagamento Fornecedor..."
        />
        <Button type="submit" variant="primary" icon={Plus}>
          Adicionar
        </Button>
      </form>
      <Loaded request={request}>
        {(list) =>
          list.length === 0 ? (
            <p className="text-muted py-4 text-center">Nenhuma categoria cadastrada.</p>
          ) : (
            <ul className="relative grid max-h-75 gap-2 overflow-y-auto sm:grid-cols-2">
              {list.map((category) => (
                <li
                  key={category.id}
                  className="border-line flex min-h-13 items-center gap-1 rounded-md border py-1 pr-1 pl-3"
                >
                  <span className="min-w-0 flex-1 wrap-break-word">{category.name}</span>
                  <IconButton
                    icon={Trash2}
                    label={`Excluir ${category.name}`}
                    variant="danger"
                    onClick={() => remove(category)}
                  />
                </li>
              ))}
            </ul>
          )
        }
      </Loaded>
    </Card>
  );
}
