/*
 * Lists the categories in two columns, one for income and one for expenses, and lets the user
 * create, edit and delete them. One request loads them all, and each column filters the answer by
 * type. The dialog and the delete action both change data through the main process and then reload
 * that same request, so the list is never edited locally.
 */
import { orReason, useIpc, useRequest } from '@renderer/lib';
import { useConfirmStore } from '@renderer/stores/confirm-store';
import { Badge, Button, Card, IconButton, Loaded, toast } from '@renderer/ui';
import type { CashCategory } from '@shared/channels/cash';
import { IpcChannel } from '@shared/types/ipc.types';
import { ArrowDownLeft, ArrowUpRight, Pencil, Plus, Trash2 } from 'lucide-react';
import { useState } from 'react';

import { UpsertCategoryModal } from '../components/UpsertCategoryModal';

/**
 * Each `type` is compared with `category.type`, so it must be spelled as in the data. A category
 * with another type would appear in neither column.
 */
const SIDES = [
  { type: 'revenue', title: 'Receitas (Entradas)', icon: ArrowDownLeft, color: 'text-success' },
  { type: 'expense', title: 'Despesas (Saídas)', icon: ArrowUpRight, color: 'text-danger' },
] as const;

/** The chart of accounts: the categories for income and expenses. */
export function CategoriesTab() {
  const { invoke } = useIpc();
  const confirm = useConfirmStore((store) => store.confirm);
  // The event covers changes made elsewhere. Changes made in this tab also reload the list
  // explicitly.
  const categories = useRequest(IpcChannel.FINANCIAL_GET_CATEGORIES, [], { reloadOn: ['financial:updated'] });
  // Null means closed, `{}` opens the dialog for a new category, and `{ category }` opens it to
  // edit that one. The wrapping object is what tells "closed" from "new", because both lack a
  // category.
  const [dialog, setDialog] = useState<{ category?: CashCategory } | null>(null);

  // Deletes one category after the user has confirmed. The name is passed as the description, so
  // that the user can see which row was clicked.
  async function remove({ id, name }: CashCategory) {
    const isSure = await confirm({
      title: 'Tem certeza que deseja excluir esta categoria?',
      description: name,
      confirmText: 'Excluir',
      variant: 'danger',
    });
    // The order matters: `||` stops at a refused confirmation, so the delete request isn't even
    // sent. A falsy result from `orReason` also ends here, without the success message or a
    // reload.
    if (!isSure || !(await orReason(invoke(IpcChannel.FINANCIAL_DELETE_CATEGORY, { id }), 'Erro ao excluir'))) return;
    toast.success('Categoria excluída');
    await categories.reload();
  }

  // The dialog is mounted only while `dialog` is set, so each opening starts with fresh state
  // taken from its `initialData`.
  return (
    <div>
      <header className="mb-4 flex flex-wrap items-center justify-between gap-3">
        <div>
          <h2 className="text-lg font-bold">Plano de Contas Gerencial</h2>
          <p className="text-muted">Gerencie as categorias de receitas e despesas.</p>
        </div>
        <Button variant="primary" icon={Plus} onClick={() => setDialog({})}>
          Nova Categoria
        </Button>
      </header>
      <Loaded request={categories}>
        {(answer) => (
          <div className="grid items-start gap-5 md:grid-cols-2">
            {SIDES.map(({ type, title, icon: Icon, color }) => (
              <Card
                key={type}
                flush
                title={
                  <span className={`flex items-center gap-2 ${color}`}>
                    <Icon aria-hidden className="size-5" />
                    {title}
                  </span>
                }
              >
                <ul className="divide-line divide-y">
                  {answer.categories
                    .filter((category) => category.type === type)
                    .map((category) => (
                      <li key={category.id} className="flex min-h-14 items-center gap-2 py-1.5 pr-3 pl-5">
                        <span className="min-w-0 flex-1 wrap-break-word">{category.name}</span>
                        {category.showInPos && <Badge tone="brand">PDV</Badge>}
                        <IconButton
                          icon={Pencil}
                          label={`Editar ${category.name}`}
                          onClick={() => setDialog({ category })}
                        />
                        <IconButton
                          icon={Trash2}
                          label={`Excluir ${category.name}`}
                          variant="danger"
                          onClick={() => remove(category)}
                        />
                      </li>
                    ))}
                </ul>
              </Card>
            ))}
          </div>
        )}
      </Loaded>
      {dialog && (
        <UpsertCategoryModal
          initialData={dialog.category}
          onClose={() => setDialog(null)}
          onSuccess={categories.reload}
        />
      )}
    </div>
  );
}
