/*
 * Shows the entries of a period as a table with pages and a status filter, and lets the user add,
 * edit, mark and delete them. The filter, the page and the period together form the request, so
 * changing one of them loads other rows. Which actions a row offers depends on whether its entry
 * is a stored record and whether it has an `integrationId`. After a change the list is reloaded,
 * not patched.
 */
import { LoadedWithWarning } from '@renderer/components/shared/LoadedWithWarning';
import { orReason, useIpc, useRequest } from '@renderer/lib';
import { useConfirmStore } from '@renderer/stores/confirm-store';
import { Button, EmptyState, HeadCell, Pagination, SegmentedControl, TableFrame, TableHead, toast } from '@renderer/ui';
import { type FinancialEntry, isStoredRecord } from '@shared/channels/financial';
import type { ReportPeriod } from '@shared/channels/reports';
import { IpcChannel } from '@shared/types/ipc.types';
import type { FinancialRecord } from '@shared/types/records';
import { Plus, ReceiptText } from 'lucide-react';
import { useState } from 'react';

import { EntryRow } from '../components/EntryRow';
import { UpsertRecordModal } from '../components/UpsertRecordModal';

/** Entries on one page. They are loaded page by page, because a year may have hundreds of thousands. */
const PAGE_SIZE = 50;

/**
 * `undefined` stands for all entries: the request then names no status.
 */
const FILTERS = [
  { value: undefined, label: 'Todos' },
  { value: 'pending', label: 'Pendentes' },
  { value: 'paid', label: 'Efetivados' },
] as const;
/**
 * Derived from `FILTERS`, so a new filter there extends this type too: now `undefined`,
 * `'pending'` or `'paid'`.
 */
type Filter = (typeof FILTERS)[number]['value'];

/** The list of all entries in the books: bills to pay, amounts to receive, payouts, expenses and sales. */
export function PayablesTab({ period }: { period: ReportPeriod }) {
  const { invoke } = useIpc();
  const confirm = useConfirmStore((store) => store.confirm);
  // `of` remembers the period for which the page was chosen. It is compared by identity, so a new
  // period object resets the page during the same render. If page 4 was open, no request for page
  // 4 of the new period is made first. The status filter is kept.
  const [list, setList] = useState<{ of: ReportPeriod; status: Filter; page: number }>({
    of: period,
    status: undefined,
    page: 1,
  });
  // After the period has changed, start again on the first page.
  const { status, page } = list.of === period ? list : { status: list.status, page: 1 };
  // At most one entry is expanded. Its id is stored, not the object, because a reload brings new
  // objects.
  const [openEntry, setOpenEntry] = useState<FinancialEntry['id'] | null>(null);
  // Null is closed, `{}` is a new entry, and `{ record }` edits an existing one.
  const [dialog, setDialog] = useState<{ record?: FinancialRecord } | null>(null);

  // Pages count from 1, offsets from 0: page 1 starts at offset 0, and page 3 at (3 - 1) * 50 =
  // 100.
  const entries = useRequest(
    IpcChannel.FINANCIAL_GET_RECORDS,
    [{ ...period, status, limit: PAGE_SIZE, offset: (page - 1) * PAGE_SIZE }],
    { reloadOn: ['financial:updated'] },
  );

  function show(change: { status?: Filter; page: number }) {
    setList({ of: period, status, ...change });
    setOpenEntry(null);
  }

  // Switches an entry between paid and pending. Any status other than `'paid'` becomes `'paid'`.
  // Only the id and the new status are sent, and the list is reloaded only if saving succeeded.
  async function togglePaid({ id, status: last }: FinancialRecord) {
    const change = { id, status: last === 'paid' ? 'pending' : 'paid' } as const;
    const request = invoke(IpcChannel.FINANCIAL_UPSERT_RECORD, change);
    if (await orReason(request, 'Erro ao salvar', { id: `entry-${id}` })) await entries.reload();
  }

  async function remove({ id, description }: FinancialRecord) {
    const isSure = await confirm({
      title: 'Tem certeza que deseja excluir este lançamento?',
      description,
      confirmText: 'Excluir',
      variant: 'danger',
    });
    // Nothing is sent unless the user confirmed, and a failed deletion skips both the success
    // message and the reload.
    if (!isSure || !(await orReason(invoke(IpcChannel.FINANCIAL_DELETE_RECORD, { id }), 'Erro ao excluir'))) return;
    toast.success('Lançamento excluído');
    await entries.reload();
  }

  // Entries that aren't stored records get no actions. Stored ones can be deleted; in addition,
  // those with an `integrationId` can be marked as paid, and the others can be edited. The page
  // count adds up all three origins: 60 + 25 + 16 = 101 entries make 3 pages. The pagination is
  // outside the check for an empty list, so it is rendered for an empty page too.
  return (
    <div>
      <div className="mb-4 flex flex-wrap items-center justify-between gap-3">
        <SegmentedControl
          label="Status dos lançamentos"
          segments={FILTERS}
          value={status}
          onChange={(value) => show({ status: value, page: 1 })}
        />
        <Button variant="primary" icon={Plus} onClick={() => setDialog({})}>
          Novo Lançamento
        </Button>
      </div>
      <LoadedWithWarning request={entries} failure="Erro ao carregar dados financeiros">
        {({ records, debug: { fromDb, fromCash, fromOrders } }) => (
          <>
            {records.length === 0 ? (
              <EmptyState
                icon={ReceiptText}
                title="Nenhum lançamento encontrado neste período."
                className="border-line bg-surface rounded-lg border"
              />
            ) : (
              <TableFrame label="Lançamentos">
                <TableHead>
                  <HeadCell className="max-sm:hidden">Tipo</HeadCell>
                  <HeadCell className="w-full">Descrição do Lote / Conta</HeadCell>
                  <HeadCell>Vencimento</HeadCell>
                  <HeadCell className="max-sm:hidden">Status</HeadCell>
                  <HeadCell align="right">Valor Líquido</HeadCell>
                  <HeadCell>
                    <span className="sr-only">Ações</span>
                  </HeadCell>
                </TableHead>
                <tbody>
                  {records.map((entry) => (
                    <EntryRow
                      key={entry.id}
                      entry={entry}
                      isOpen={openEntry === entry.id}
                      onToggle={() => setOpenEntry(openEntry === entry.id ? null : entry.id)}
                      onEdit={
                        isStoredRecord(entry) && !entry.integrationId ? () => setDialog({ record: entry }) : undefined
                      }
                      onMark={isStoredRecord(entry) && entry.integrationId ? () => togglePaid(entry) : undefined}
                      onDelete={isStoredRecord(entry) ? () => remove(entry) : undefined}
                    />
                  ))}
                </tbody>
              </TableFrame>
            )}
            <Pagination
              page={page}
              pageCount={Math.ceil((fromDb + fromCash + fromOrders) / PAGE_SIZE)}
              onChange={(next) => show({ page: next })}
            />
          </>
        )}
      </LoadedWithWarning>
      {dialog && (
        <UpsertRecordModal initialData={dialog.record} onClose={() => setDialog(null)} onSuccess={entries.reload} />
      )}
    </div>
  );
}
