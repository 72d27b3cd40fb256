/*
 * Shows technical facts about the installed program, the newest version, the switch for automatic
 * start, and the backups. The system information is fetched once for the tab and passed down as
 * props, while the update status comes from a shared store and the automatic start has its own
 * request. The parts therefore load and change independently, except that they appear only after
 * the system information has arrived.
 */
import { ToggleRow } from '@renderer/components/shared/ToggleRow';
import { orToast } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import { useRequest } from '@renderer/lib/useRequest';
import { useUpdateStore } from '@renderer/stores/update-store';
import { Badge, Button, Card, Loaded, toast, Tooltip } from '@renderer/ui';
import type { SystemInfo } from '@shared/channels/system';
import { IpcChannel } from '@shared/types/ipc.types';
import { Database, FileText, type LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

import { Backups } from './Backups';

export default function SystemTab() {
  const info = useRequest(IpcChannel.SYSTEM_INFO, []);
  return (
    <Loaded request={info} skeleton={<output className="text-muted">Carregando dados do sistema...</output>}>
      {(system) => (
        <div className="@container">
          <div className="grid items-start gap-5 @4xl:grid-cols-2">
            <Card title="Informações Técnicas" description="Versão, caminhos locais e ambiente do app ZarnFood.">
              <Installation system={system} />
            </Card>
            <Backups />
          </div>
        </div>
      )}
    </Loaded>
  );
}

/**
 * `isPackaged` is used twice here: it selects the badge for the environment, and it decides
 * whether the automatic start can be changed.
 */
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

/** Shows the newest version of the program. If it isn't installed yet, a button opens UpdateModal to install it. */
function CloudVersion() {
  const { status, latestVersion, setStatus, setIgnored } = useUpdateStore();
  // In these three states there is an update that isn't installed yet. They turn on both the
  // pulsing dot and the button. In other states the row shows just the version, or nothing while
  // `latestVersion` is empty.
  const isNewer = ['available', 'downloading', 'ready'].includes(status);

  function offerAgain() {
    // An update that the user has ignored must lose that mark, or the store would still hold it as
    // dismissed when it is offered again.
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

/**
 * The switch works only in the packaged program. In development it is shown disabled, with a
 * tooltip that gives the reason.
 */
function AutoStart({ isPackaged }: { isPackaged: boolean }) {
  const { invoke } = useIpc();
  const autoStart = useRequest(IpcChannel.SYSTEM_GET_AUTO_START, []);

  // Unlike an optimistic switch, this one moves only after the main process has confirmed the
  // change. Until then `checked` still comes from the old data, so after a failure there is
  // nothing to undo.
  async function change(enabled: boolean) {
    const request = invoke(IpcChannel.SYSTEM_SET_AUTO_START, { enabled });
    const answer = await orToast(request, 'Erro ao alterar configuração de inicialização');
    // A request can fail in two ways: the call itself gives no answer, or the answer says that the
    // change had no success. In both cases the switch keeps its state and no success message
    // appears.
    if (!answer || !answer.success) return;
    autoStart.setData(() => ({ enabled }));
    toast.success(enabled ? 'Inicialização automática ativada' : 'Inicialização automática desativada');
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
  // When the row is disabled, the `div` around it gives the tooltip an element that isn't disabled
  // itself.
  if (isPackaged) return row;
  return (
    <Tooltip label="Disponível apenas em produção">
      <div>{row}</div>
    </Tooltip>
  );
}

/**
 * Renders a `dt` and `dd` pair, so it must be inside a `<dl>`. `name` can be any node, because the
 * row of the newest version puts a dot next to its text.
 */
function Fact({ name, children }: { name: ReactNode; children: ReactNode }) {
  return (
    <div className="flex min-h-12 items-center gap-3 py-1.5">
      <dt className="text-muted flex-1">{name}</dt>
      <dd className="flex items-center gap-3 font-semibold">{children}</dd>
    </div>
  );
}

/**
 * The path can be selected and breaks at any character, so a long one without spaces stays inside
 * the card.
 */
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
