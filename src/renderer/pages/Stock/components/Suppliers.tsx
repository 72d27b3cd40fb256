/*
 * Shows the suppliers page by page and opens the dialog to add or edit one. The page number drives
 * the list request, and the dialog state decides both whether the dialog exists and which supplier
 * it is for. A successful save reloads the list, as does the supplier event from the main process.
 */
import { LoadedWithWarning } from '@renderer/components/shared/LoadedWithWarning';
import { useRequest } from '@renderer/lib';
import { Button, type Column, EmptyState, Pagination, Table } from '@renderer/ui';
import type { SupplierPage } from '@shared/channels/supplier';
import { IpcChannel } from '@shared/types/ipc.types';
import { Plus, Truck } from 'lucide-react';
import { useState } from 'react';

import { SupplierModal } from './SupplierModal';

/**
 * Derived from the response of the list channel, so the columns can only use fields that the list
 * delivers.
 */
type ListedSupplier = SupplierPage['suppliers'][number];

export function Suppliers() {
  // Counted from 1, and part of the request's arguments, so choosing a page asks for another list.
  const [page, setPage] = useState(1);
  // Keeps the last rows on the screen while the next page loads, so that the table does not vanish
  // at each change of page.
  const list = useRequest(IpcChannel.SUPPLIER_LIST, [{ page }], {
    keepPrevious: true,
    reloadOn: ['supplier:updated'],
  });
  /** The supplier that is edited in the dialog. The id is missing for a new supplier. Null if the dialog is closed. */
  const [dialog, setDialog] = useState<{ supplierId?: number } | null>(null);

  // Built inside the component because the edit button needs setDialog. Empty texts fall back to a
  // dash or "N/A" by ||, which also catches ''. The product count is shown as it is, so 0 stays
  // visible.
  const columns: Column<ListedSupplier>[] = [
    {
      key: 'name',
      header: 'Nome / Fantasia',
      cell: ({ name, tradeName }) => (
        <>
          <p className="line-clamp-2 font-semibold wrap-anywhere">{name}</p>
          <p className="text-muted line-clamp-2 text-sm wrap-anywhere">{tradeName || 'N/A'}</p>
        </>
      ),
      className: 'w-full min-w-48',
    },
    { key: 'cnpj', header: 'CNPJ', cell: ({ cnpj }) => cnpj || '-', className: 'whitespace-nowrap' },
    { key: 'contact', header: 'Contato', cell: ({ contactName }) => contactName || '-', className: 'min-w-32' },
    { key: 'phone', header: 'Telefone', cell: ({ phone }) => phone || '-', className: 'whitespace-nowrap' },
    { key: 'products', header: 'Itens Vinculados', cell: ({ productCount }) => productCount, align: 'right' },
    {
      key: 'actions',
      header: 'Ações',
      // Passes on just the id; the dialog reads the full record itself.
      cell: ({ id }) => (
        <Button size="sm" onClick={() => setDialog({ supplierId: id })}>
          Editar
        </Button>
      ),
    },
  ];

  // The page count rounds up: 41 suppliers at 20 a page need 3 pages. The dialog is outside the
  // loading wrapper, so it does not depend on the state of the list, and it is mounted anew at
  // each opening, which gives it an empty set of changes.
  return (
    <>
      <Button variant="primary" icon={Plus} onClick={() => setDialog({})} className="self-end">
        Novo Fornecedor
      </Button>
      <LoadedWithWarning request={list} failure="Erro ao carregar fornecedores">
        {({ suppliers, total, limit }) => (
          <>
            <Table
              label="Fornecedores"
              columns={columns}
              rows={suppliers}
              rowKey={({ id }) => id}
              className="min-h-0"
              empty={
                <EmptyState
                  icon={Truck}
                  title="Nenhum fornecedor cadastrado"
                  description="Ao importar uma nota, o fornecedor é cadastrado automaticamente."
                  className="border-line bg-surface rounded-lg border"
                />
              }
            />
            <Pagination page={page} pageCount={Math.ceil(total / limit)} onChange={setPage} />
          </>
        )}
      </LoadedWithWarning>
      {dialog && <SupplierModal {...dialog} onClose={() => setDialog(null)} onSuccess={list.reload} />}
    </>
  );
}
