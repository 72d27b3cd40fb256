import { ToggleRow } from '@renderer/components/shared/ToggleRow';
import { useConfirmStore } from '@renderer/lib/confirm-store';
import { isDesktop } from '@renderer/lib/desktop';
import { orToast } from '@renderer/lib/errors';
import { formatDateTime } from '@renderer/lib/format';
import { useIpc } from '@renderer/lib/ipc';
import { useUpdateStore } from '@renderer/lib/update-store';
import { useRequest } from '@renderer/lib/use-request';
import { Badge, Button, Card, EmptyState, IconButton, Loaded, toast, Tooltip } from '@renderer/ui';
import type { BackupFile } from '@shared/channels/backup';
import type { SystemInfo } from '@shared/channels/system';
import { IpcChannel } from '@shared/types/ipc.types';
import { Archive, Database, DatabaseBackup, FileText, History, type LucideIcon, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';

export default function SystemTab() {
  const info = useRequest(IpcChannel.SYSTEM_INFO, []);
  return (
    <div className="@container">
      <div className="grid items-start gap-5 @4xl:grid-cols-2">
        <Card title="Informações Técnicas" description="Versão, caminhos locais e ambiente do app ZarnFood.">
          <Loaded request={info}>{(system) => <Installation system={system} />}</Loaded>
        </Card>
        <Backups />
      </div>
    </div>
  );
}

function Installation({ system }: { system: SystemInfo }) {
  return (
    <div className="flex flex-col gap-4">
      <dl className="divide-line divide-y">
        <Fact name="Versão Instalada">{system.version}</Fact>
        <CloudVersion />
        <Fact name="Ambiente App">
          {system.isPackaged ? <Badge tone="success">PRODUÇÃO</Badge> : <Badge tone="warning">DESENVOLVIMENTO</Badge>}
        </Fact>
        <Fact name="Arquitetura SO">{`${system.platform} ${system.arch}`.toUpperCase()}</Fact>
      </dl>
      <Path icon={Database} name="Caminho do Banco (SQLite)" path={system.dbPath} />
      <Path icon={FileText} name="Caminho dos Logs de Erro" path={system.logPath} />
      <AutoStart isPackaged={system.isPackaged} />
    </div>
  );
}

/** The newest version, and the way back to an update that was put off. */
function CloudVersion() {
  const { status, latestVersion, setStatus, setIgnored } = useUpdateStore();
  const isNewer = ['available', 'downloading', 'ready'].includes(status);

  function offerAgain() {
    setIgnored(false);
    setStatus('available');
  }

  return (
    <Fact
      name={
        <>
          Versão na Nuvem
          {isNewer && <span aria-hidden className="bg-amber ml-2 inline-block size-2.5 animate-pulse rounded-full" />}
        </>
      }
    >
      {latestVersion}
      {isNewer && (
        <Button size="sm" variant="warning" onClick={offerAgain}>
          ATUALIZAR AGORA
        </Button>
      )}
    </Fact>
  );
}

function AutoStart({ isPackaged }: { isPackaged: boolean }) {
  const { invoke } = useIpc();
  const autoStart = useRequest(IpcChannel.SYSTEM_GET_AUTO_START, []);

  async function change(enabled: boolean) {
    try {
      const { success } = await invoke(IpcChannel.SYSTEM_SET_AUTO_START, { enabled });
      if (!success) return;
      autoStart.setData(() => ({ enabled }));
      toast.success(enabled ? 'Inicialização automática ativada' : 'Inicialização automática desativada');
    } catch (error) {
      console.error('[AutoStart] Erro ao alterar:', error);
      toast.error('Erro ao alterar configuração de inicialização');
    }
  }

  const row = (
    <ToggleRow
      label="Iniciar com Windows"
      sublabel="Abre o ZarnFood automaticamente ao ligar o computador"
      checked={autoStart.data?.enabled ?? false}
      onChange={(enabled) => void change(enabled)}
      disabled={!isPackaged}
    />
  );
  if (isPackaged) return row;
  return (
    <Tooltip label="Disponível apenas em produção">
      <div>{row}</div>
    </Tooltip>
  );
}

function Backups() {
  const { invoke } = useIpc();
  const confirm = useConfirmStore((state) => state.confirm);
  const backups = useRequest(IpcChannel.BACKUP_LIST, []);
  const folder = useRequest(IpcChannel.BACKUP_GET_FOLDER, []);

  async function create() {
    const created = await orToast(invoke(IpcChannel.BACKUP_CREATE), 'Erro');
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
    if (await orToast(invoke(IpcChannel.BACKUP_DELETE, filename), 'Erro ao excluir backup')) {
      toast.success('Backup excluído');
    }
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
    // The hub closes this window and opens a new one.
    if (restored) toast.loading('Restauração concluída! Reiniciando...');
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
            </div>
            <div className="border-line rounded-lg border">
              <div className="border-line text-muted flex items-center gap-2 border-b px-4 py-2.5 text-sm font-semibold">
                <History aria-hidden className="size-4" />
                Histórico Local (Últimos 30 dias)
                <span className="ml-auto">{files.length} arquivos ZIP</span>
              </div>
              <ul className="divide-line h-96 divide-y overflow-y-auto">
                {files.length === 0 && (
                  <EmptyState icon={Archive} title="Nenhum backup encontrado nesta pasta." className="h-full" />
                )}
                {files.map((file) => (
                  <li key={file.filename} className="flex items-center gap-2 px-4 py-2">
                    <div className="min-w-0 flex-1">
                      <p className="font-semibold">{formatDateTime(file.date)}</p>
                      <p className="text-muted truncate text-sm">
                        {(file.size / 1024).toFixed(1)} KB • {file.filename}
                      </p>
                    </div>
                    {/* Refused to whoever comes over the network. */}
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
  const bytes = files.reduce((sum, { size }) => sum + size, 0);
  return `${(bytes / 1024 ** 2).toFixed(2)} MB`;
}

function Fact({ name, children }: { name: ReactNode; children: ReactNode }) {
  return (
    <div className="flex min-h-12 items-center gap-3 py-1.5">
      <dt className="text-muted flex-1">{name}</dt>
      <dd className="flex items-center gap-3 font-semibold">{children}</dd>
    </div>
  );
}

function Path({ icon: Icon, name, path }: { icon: LucideIcon; name: string; path: string }) {
  return (
    <div>
      <p className="text-muted flex items-center gap-2 text-sm">
        <Icon aria-hidden className="size-4" />
        {name}
      </p>
      <p className="bg-sunken mt-1 rounded-md px-3 py-2 font-mono text-sm break-all select-text">{path}</p>
    </div>
  );
}
