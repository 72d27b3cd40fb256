/*
 * Shows a table of stock counts and leads a count from entry to approval. The requested list feeds
 * the table, and the status of a row decides which action it offers: a draft reopens the counting
 * dialog, and a completed count can be approved. One `dialog` state serves both a new count and a
 * continued one. Approving a count or closing the dialog reloads the list, so the table shows the
 * new status and totals.
 */
import { LoadedWithWarning } from '@renderer/components/shared/LoadedWithWarning';
import { cn, formatDate, orToast, useAuthStore, useIpc } from '@renderer/lib';
import { Badge, Button, type Column, EmptyState, Table, toast, type Tone } from '@renderer/ui';
import type { StockCount } from '@shared/channels/stock';
import { IpcChannel } from '@shared/types/ipc.types';
import { formatMoney } from '@shared/utils/money';
import { ClipboardList, Plus } from 'lucide-react';
import { useState } from 'react';

import { BatchCountModal } from '../components/BatchCountModal';
import { READING_FAILURE, useStockRequest } from '../useStockRequest';

/**
 * The `Record` type demands an entry for every status of a stock count, so a new status does not
 * compile until it has a label and a tone here. The status cell can therefore look up a row
 * without a fallback.
 */
const STATUSES: Readonly<Record<StockCount['status'], { label: string; tone: Tone }>> = {
  approved: { label: 'Aprovado', tone: 'success' },
  completed: { label: 'Pendente Gerência', tone: 'info' },
  draft: { label: 'Em Rascunho', tone: 'neutral' },
};

/** Lists all stock counts. Only managers (the role `admin`) can approve a count, because that changes the stock. */
export function BalanceTab() {
  const { invoke } = useIpc();
  // False while no user is signed in. It decides just whether the approve button is drawn; the
  // request itself carries the count's id and no role.
  const mayApprove = useAuthStore(({ user }) => user?.role === 'admin');
  const counts = useStockRequest(IpcChannel.STOCK_BALANCE_LIST, ['open']);
  /** The open dialog, or null. `activeSession` is the stock count to continue. It is missing for a new one. */
  const [dialog, setDialog] = useState<{ activeSession?: StockCount } | null>(null);

  async function approve(countId: number) {
    // `orToast` gives a falsy result when the request fails. The function then stops, so staff do
    // not see the success message and the list stays as it is.
    if (!(await orToast(invoke(IpcChannel.STOCK_BALANCE_APPROVE, { countId }), 'Erro ao aprovar'))) return;
    toast.success('Balanço físico aprovado! Estoques de sistema atualizados.');
    // Reloads directly instead of relying on a `stock:updated` event, so the row changes to its
    // approved badge and loses its button.
    await counts.reload();
  }

  const columns: Column<StockCount>[] = [
    { key: 'id', header: 'Sessão ID', cell: ({ id }) => `#${id}` },
    {
      key: 'name',
      header: 'Nome do Inventário',
      cell: ({ name }) => <strong>{name}</strong>,
      className: 'w-full min-w-36',
    },
    {
      key: 'products',
      header: 'Itens Contados',
      cell: ({ totalProducts }) => totalProducts,
      align: 'right',
      className: 'px-2!',
    },
    {
      key: 'divergences',
      header: 'Divergências',
      cell: ({ totalDivergences }) => <span className="text-danger font-semibold">{totalDivergences}</span>,
      align: 'right',
      className: 'px-2!',
    },
    {
      key: 'value',
      header: 'Variação R$',
      // The sign picks the colour: 12.5 is green, -3 is red, and exactly 0 is muted because the
      // count changes no value.
      cell: ({ totalAdjustmentValue: value }) => (
        <span className={cn('font-semibold', value > 0 ? 'text-success' : value < 0 ? 'text-danger' : 'text-muted')}>
          {formatMoney(value)}
        </span>
      ),
      align: 'right',
    },
    {
      key: 'status',
      header: 'Status',
      cell: ({ status }) => <Badge tone={STATUSES[status].tone}>{STATUSES[status].label}</Badge>,
    },
    { key: 'startedBy', header: 'Iniciado Por', cell: ({ startedBy }) => startedBy, className: 'px-2!' },
    { key: 'startedAt', header: 'Criado Em', cell: ({ startedAt }) => formatDate(startedAt), className: 'px-2!' },
    {
      key: 'actions',
      header: 'Ações',
      // An approved count matches neither condition, so its cell stays empty. A completed count
      // also shows no button to staff who may not approve it.
      cell: (count) => (
        <>
          {count.status === 'draft' && (
            <Button size="sm" onClick={() => setDialog({ activeSession: count })}>
              Digitar
            </Button>
          )}
          {count.status === 'completed' && mayApprove && (
            <Button size="sm" variant="success" onClick={() => approve(count.id)}>
              Aprovar
            </Button>
          )}
        </>
      ),
    },
  ];

  return (
    <div className="flex flex-col gap-4 lg:h-full">
      <Button variant="primary" icon={Plus} onClick={() => setDialog({})} className="self-end">
        Novo Balanço Físico
      </Button>
      <LoadedWithWarning request={counts} failure={READING_FAILURE}>
        {(listed) => (
          <Table
            label="Balanços"
            columns={columns}
            rows={listed}
            rowKey={({ id }) => id}
            className="min-h-0"
            empty={
              <EmptyState
                icon={ClipboardList}
                title="Nenhum balanço ainda"
                description="Conte o que está nas prateleiras, mesmo durante as vendas. O estoque é corrigido quando o gerente aprova o balanço."
                className="border-line bg-surface rounded-lg border"
              />
            }
          />
        )}
      </LoadedWithWarning>
      {dialog && (
        <BatchCountModal
          {...dialog}
          onClose={() => {
            // Clearing the state unmounts the dialog, so the next one starts with fresh state,
            // whether for a new count or another draft.
            setDialog(null);
            // `onClose` does not say whether anything was saved, so the list is reloaded in either
            // case. `void` marks that the promise is deliberately not awaited.
            void counts.reload();
          }}
        />
      )}
    </div>
  );
}
