/*
 * Asks the back end over IPC to create, delete or restore copies of the database, and shows the
 * copies in a card with their folder and their total size. The list and the folder come from two
 * separate requests, and `create` and `remove` reload just the list. `remove` and `restore` first
 * wait for the answer to a confirmation dialog. A restore ends differently from the other two: it
 * reloads nothing, but leaves a toast on the screen until the connection to the back end has come
 * back.
 */
import { isDesktop } from '@renderer/lib/desktop';
import { orToast } from '@renderer/lib/errors';
import { formatDateTime } from '@renderer/lib/format';
import { useIpc } from '@renderer/lib/ipc';
import { useRequest } from '@renderer/lib/useRequest';
import { useConfirmStore } from '@renderer/stores/confirm-store';
import { Button, Card, EmptyState, IconButton, Loaded, toast } from '@renderer/ui';
import type { BackupFile } from '@shared/channels/backup';
import { IpcChannel } from '@shared/types/ipc.types';
import { Archive, DatabaseBackup, History, Trash2 } from 'lucide-react';

/** Lists the backups of the database, the newest first, with buttons to restore or delete them. */
export function Backups() {
  const { invoke, on } = useIpc();
  const confirm = useConfirmStore((state) => state.confirm);
  const backups = useRequest(IpcChannel.BACKUP_LIST, []);
  // `Loaded` below waits for `backups` and not for this request, so the list can appear while the
  // line for the folder is still empty.
  const folder = useRequest(IpcChannel.BACKUP_GET_FOLDER, []);

  async function create() {
    const created = await orToast(invoke(IpcChannel.BACKUP_CREATE), 'Erro');
    // After a failed request there is no success message and no reload, and the list stays as it
    // was.
    if (!created) return;
    toast.success('Backup realizado com sucesso!');
    await backups.reload();
  }

  async function remove({ filename }: BackupFile) {
    const confirmed = await confirm({
      title: 'Excluir este arquivo de backup permanentemente?',
      description: filename,
      confirmText: 'Excluir',
      variant: 'danger',
    });
    if (!confirmed) return;
    // The back end gets the `filename` here, while `restore` sends the `path` of the same object,
    // so the two calls can't swap their arguments.
    if (await orToast(invoke(IpcChannel.BACKUP_DELETE, filename), 'Erro ao excluir backup')) {
      toast.success('Backup excluído');
    }
    // Runs after a failed deletion too, so that the list again matches what the back end reports,
    // for example when the file was already gone.
    await backups.reload();
  }

  async function restore({ path, date }: BackupFile) {
    const confirmed = await confirm({
      title: `Restaurar o backup de ${formatDateTime(date)}?`,
      description:
        'ATENÇÃO: Restaurar este backup substituirá TODO o banco de dados atual. O sistema será reiniciado. Deseja continuar?',
      confirmText: 'Restaurar',
      variant: 'danger',
    });
    if (!confirmed) return;
    const restored = await orToast(invoke(IpcChannel.BACKUP_RESTORE, path), 'Erro na restauração');
    if (!restored) return;
    // The back end restarts now. Remove the toast when this page is connected to it again.
    const id = 'restored';
    // The fixed `id` ties this toast to the `dismiss` call below, which runs later and has no
    // other handle on it.
    toast.loading('Restauração concluída! Reiniciando...', { id });
    // `on` returns the function that ends the subscription. The handler calls it, so it reacts to
    // the first reconnection and not to later ones. `stop` has no value until `on` has returned,
    // so the event must not fire during that call.
    const stop = on('system:reconnected', () => {
      toast.dismiss(id);
      stop();
    });
  }

  return (
    <Card
      title="Base de Dados"
      description="O sistema cria cópias diárias em formato ZIP comprimido."
      actions={
        <Button variant="primary" icon={DatabaseBackup} onClick={create}>
          Fazer Cópia Agora
        </Button>
      }
    >
      <Loaded request={backups}>
        {(files) => (
          <div className="flex flex-col gap-4">
            <div className="bg-sunken flex flex-wrap justify-between gap-4 rounded-lg p-4">
              <div className="min-w-0 flex-1 basis-48">
                <p className="text-muted text-sm">Diretório de Destino Local</p>
                <p className="font-mono text-sm break-all select-text">{folder.data}</p>
              </div>
              <div>
                <p className="text-muted text-sm">Uso Total</p>
                <p className="text-lg font-bold">{inMegabytes(files)}</p>
              </div>
              <p className="w-full text-sm">
                Cópias que ficam só neste computador se perdem com ele: guarde uma também fora dele, em um pen drive ou
                na nuvem.
              </p>
            </div>
            <div className="border-line rounded-lg border">
              <div className="border-line text-muted flex items-center gap-2 border-b px-4 py-2.5 text-sm font-semibold">
                <History aria-hidden className="size-4" />
                Histórico Local (Últimos 30 dias)
                <span className="ml-auto">{files.length} arquivos ZIP</span>
              </div>
              {files.length === 0 && (
                <EmptyState icon={Archive} title="Nenhum backup encontrado nesta pasta." className="h-96" />
              )}
              <ul className="divide-line max-h-96 divide-y overflow-y-auto">
                {files.map((file) => (
                  <li key={file.filename} className="flex items-center gap-2 px-4 py-2">
                    <div className="min-w-0 flex-1">
                      <p className="font-semibold">{formatDateTime(file.date)}</p>
                      <p className="text-muted truncate text-sm">
                        {(file.size / 1024).toFixed(1)} KB • {file.filename}
                      </p>
                    </div>
                    {/* Hidden in browsers on other devices, because the back end would refuse their requests. */}
                    {isDesktop() && (
                      <>
                        <Button size="sm" onClick={() => restore(file)}>
                          Restaurar
                        </Button>
                        <IconButton
                          icon={Trash2}
                          label="Remover backup"
                          variant="danger"
                          onClick={() => remove(file)}
                        />
                      </>
                    )}
                  </li>
                ))}
              </ul>
            </div>
          </div>
        )}
      </Loaded>
    </Card>
  );
}

function inMegabytes(files: BackupFile[]): string {
  // The sum starts at 0, so an empty list gives "0.00 MB"; without that start value, `reduce`
  // would throw on an empty array.
  const bytes = files.reduce((sum, { size }) => sum + size, 0);
  // `**` binds tighter than `/`, so the bytes are divided by 1,048,576. Two files of 1,572,864 and
  // 524,288 bytes add up to 2,097,152 and give "2.00 MB".
  return `${(bytes / 1024 ** 2).toFixed(2)} MB`;
}
