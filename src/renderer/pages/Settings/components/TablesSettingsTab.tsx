/*
 * Lists the dining tables and lets the user add, edit and remove them, or open the dialog for QR
 * codes. Adding, saving and removing follow the same path: send the request, stop with a message
 * if it fails, otherwise report success and fetch the list again. The list isn't changed locally,
 * so it shows what is stored. At most one row is edited at a time, and its values are kept apart
 * from the list, so a reload doesn't overwrite them.
 */
import { orReason } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import { useRequest } from '@renderer/lib/useRequest';
import { useConfirmStore } from '@renderer/stores/confirm-store';
import { Button, Card, EmptyState, HeadCell, Loaded, TableFrame, TableHead, toast } from '@renderer/ui';
import type { TableSummary } from '@shared/channels/tables';
import { IpcChannel } from '@shared/types/ipc.types';
import { changesOf } from '@shared/utils/changes';
import { Plus, QrCode } from 'lucide-react';
import { type FormEvent, useState } from 'react';

import { TableQrCodePrintModal } from './TableQrCodePrintModal';
import { type EditedTable, TableEditRow, TableRowView } from './TableRows';

/**
 * The length is also the `colSpan` of the row for editing, and the names serve as React keys, so
 * they must differ. The no-break space keeps the last two words together when the heading wraps.
 */
const COLUMNS = ['Nº', 'Identificador (Label)', 'Lugares', 'Formato', 'Área do\u00A0Salão', 'Status', 'Ações'];

export default function TablesSettingsTab() {
  const { invoke } = useIpc();
  const confirm = useConfirmStore((state) => state.confirm);
  const request = useRequest(IpcChannel.TABLES_LIST, [], { reloadOn: ['tables:updated'] });
  // `before` holds the values from when the editing began and `now` the current ones. Comparing
  // the two finds what the user has changed, even if the list was fetched again in the meantime.
  const [edited, setEdited] = useState<{ before: EditedTable; now: EditedTable } | null>(null);
  const [showsQrCodes, setShowsQrCodes] = useState(false);
  // The dialog for QR codes is outside `Loaded`, so it needs a list even before the data has
  // arrived.
  const tables = request.data ?? [];

  async function add() {
    // Takes the number after the highest one and doesn't fill gaps: 1, 2 and 5 give 6. The 0 makes
    // the first table number 1, as `Math.max` without arguments would give -Infinity.
    const number = Math.max(0, ...tables.map((table) => table.number)) + 1;
    // The position wraps around, so new tables stay within x 100 to 380 and y 100 to 280. Table 14
    // is placed at (380, 180), and table 15 at (100, 200), because 300 % 300 is 0 and 300 % 200 is
    // 100.
    const table = {
      number,
      label: `Mesa ${number}`,
      seats: 4,
      shape: 'square',
      area: 'Salão',
      // Moves each new table a little, so that it doesn't hide the last one on the floor map.
      posX: 100 + ((number * 20) % 300),
      posY: 100 + ((number * 20) % 200),
    } as const;
    if (!(await orReason(invoke(IpcChannel.TABLES_CREATE, table), 'Erro ao adicionar mesa'))) return;
    toast.success('Mesa adicionada com sucesso');
    await request.reload();
  }

  async function save(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    if (!edited) return;
    // Empty fields are replaced before the comparison, so null isn't sent. If the seats were 4 and
    // the field is now empty, the update contains 1 seat. If they were 1, nothing has changed.
    const fields = { ...edited.now, number: edited.now.number ?? 0, seats: edited.now.seats ?? 1 };
    const changes = changesOf(edited.before, fields);
    if (Object.keys(changes).length > 0) {
      // The id is equal on both sides and so isn't among the changes. It has to be added for the
      // main process to find the table. For the same reason an untouched row gives no changes and
      // skips the request.
      const change = invoke(IpcChannel.TABLES_UPDATE, { ...changes, id: fields.id });
      // Leaves the row open with the typed values, so they can be corrected and saved again.
      if (!(await orReason(change, 'Erro ao atualizar'))) return;
      toast.success('Mesa atualizada');
      await request.reload();
    }
    // Comes after the reload, so the row changes back to text when the new values are there,
    // instead of showing the old ones for a moment.
    setEdited(null);
  }

  async function remove({ id, number }: TableSummary) {
    const confirmed = await confirm({
      title: 'Tem certeza que deseja remover esta mesa?',
      description: `Mesa ${number}`,
      confirmText: 'Remover',
      variant: 'danger',
    });
    // If the user cancels, the first condition ends the check, and the request to delete isn't
    // made.
    if (!confirmed || !(await orReason(invoke(IpcChannel.TABLES_DELETE, id), 'Erro ao remover mesa'))) return;
    toast.success('Mesa removida');
    await request.reload();
  }

  return (
    <Card
      title="Salão & Mesas Habilitadas"
      description="Configure o número, capacidade e formato das mesas operacionais."
      actions={
        <>
          <Button icon={QrCode} onClick={() => setShowsQrCodes(true)}>
            Gerar QR Codes
          </Button>
          <Button icon={Plus} variant="primary" onClick={add}>
            Adicionar Mesa
          </Button>
        </>
      }
    >
      <Loaded request={request}>
        {() => (
          <>
            <p className="text-muted mb-4">
              Total de mesas cadastradas: <strong className="text-ink">{tables.length}</strong>. Para ajustar a posição
              física delas no salão, utilize o modo de edição na aba operacional{' '}
              <strong className="text-ink">Salão / Mesas</strong>.
            </p>
            {tables.length === 0 ? (
              <EmptyState title="Nenhuma mesa cadastrada. Clique no botão acima para adicionar a primeira." />
            ) : (
              <form noValidate onSubmit={save}>
                <TableFrame label="Mesas">
                  <TableHead>
                    {COLUMNS.map((name) => (
                      <HeadCell key={name} className="whitespace-normal">
                        {name}
                      </HeadCell>
                    ))}
                  </TableHead>
                  <tbody>
                    {tables.map((table) =>
                      edited?.now.id === table.id ? (
                        <TableEditRow
                          key={table.id}
                          table={edited.now}
                          status={table.status}
                          columns={COLUMNS.length}
                          onChange={(now) => setEdited({ ...edited, now })}
                          onCancel={() => setEdited(null)}
                        />
                      ) : (
                        <TableRowView
                          key={table.id}
                          table={table}
                          onEdit={() => setEdited({ before: editable(table), now: editable(table) })}
                          onRemove={() => remove(table)}
                        />
                      ),
                    )}
                  </tbody>
                </TableFrame>
              </form>
            )}
          </>
        )}
      </Loaded>
      <TableQrCodePrintModal isOpen={showsQrCodes} onClose={() => setShowsQrCodes(false)} tables={tables} />
    </Card>
  );
}

/**
 * Picks just the fields that can be edited, plus the id, so that the status and the position can't
 * end up in an update. A missing label becomes an empty string in both `before` and `now`, so it
 * doesn't count as a change unless the user types one.
 */
const editable = ({ id, number, label, seats, shape, area }: TableSummary): EditedTable => ({
  id,
  number,
  label: label ?? '',
  seats,
  shape,
  area,
});
