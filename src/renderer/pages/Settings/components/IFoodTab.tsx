/*
 * Loads the iFood connection status and shows either the pairing steps or the panel for a
 * connected store. All parts share the iFood store: actions go over IPC or through it, and then
 * fetchStatus brings the new state back, which decides the view. PairedStore runs its catalogue
 * transfers and the disconnection as named tasks, whose state drives the buttons.
 */
import { syncNotice } from '@renderer/components/modals/sync-progress';
import { ToggleRow } from '@renderer/components/shared/ToggleRow';
import { cn } from '@renderer/lib/cn';
import { orToast } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import { useConfirmStore } from '@renderer/stores/confirm-store';
import { useIfoodStore } from '@renderer/stores/ifood-store';
import { Button, Card, ErrorState, SkeletonRows, toast } from '@renderer/ui';
import type { IFoodStatus } from '@shared/channels/ifood';
import { IpcChannel } from '@shared/types/ipc.types';
import { Unplug } from 'lucide-react';
import { useEffect } from 'react';

import { IFoodPairing } from './IFoodPairing';
import { CatalogExchange } from './marketplaces/CatalogExchange';
import { IFOOD } from './marketplaces/marketplaces';
import { PayoutCard } from './marketplaces/PayoutCard';
import { StoreStatus } from './marketplaces/StoreStatus';
import { TakeOverCard } from './marketplaces/TakeOverCard';
import { useTasks } from './marketplaces/useTasks';

/** Connects the restaurant's store at iFood, and edits its settings. */
export default function IFoodTab() {
  const { invoke } = useIpc();
  const { connectionStatus, error, fetchStatus, fetchMerchantStatus } = useIfoodStore();
  // The void keeps the effect from returning the promise, which React would take for a cleanup
  // function.
  useEffect(() => void fetchStatus(), [fetchStatus]);
  useEffect(() => {
    // Depends on the whole status object, not just its connected flag, so a refresh that stores a
    // new object also loads the merchant's status again. Without a connected store there is
    // nothing to ask for.
    if (connectionStatus?.connected) void fetchMerchantStatus();
  }, [connectionStatus, fetchMerchantStatus]);

  // Until the status is known, don't show the steps for connecting: the store may already be connected.
  if (!connectionStatus) return error ? <ErrorState message={error} onRetry={fetchStatus} /> : <SkeletonRows />;
  // Comes before the pairing steps, so what follows deals with a store that isn't connected here:
  // one paired elsewhere also gets the card for taking it over, above the normal steps.
  if (connectionStatus.connected) return <PairedStore status={connectionStatus} />;
  return (
    <div className="flex flex-col gap-5">
      {connectionStatus.pairedElsewhere && (
        <TakeOverCard marketplace={IFOOD} takeOver={() => invoke(IpcChannel.IFOOD_TAKE_OVER)} onDone={fetchStatus} />
      )}
      <IFoodPairing isAuthorised={connectionStatus.pendingMerchant} onDisconnect={disconnect} />
    </div>
  );
}

/**
 * Used both to abandon an unfinished pairing and to remove a finished one. It lives outside the
 * components and so reads the store through getState. The error is read after the await, which
 * gives the message left by this attempt and not one from an earlier render.
 */
async function disconnect(): Promise<void> {
  if (await useIfoodStore.getState().disconnect()) toast.success('Integração removida com sucesso.');
  else toast.error(`Erro ao desconectar: ${useIfoodStore.getState().error}`);
}

/**
 * Shared by the toasts of both catalogue transfers, for success, refusal and failure alike.
 */
const notice = syncNotice('ifood');

function PairedStore({ status }: { status: IFoodStatus }) {
  const { invoke } = useIpc();
  const store = useIfoodStore();
  const { confirm } = useConfirmStore();
  // The names tie each action to its button: run and buttonProps must get the same one, or the
  // button won't show the state of its own task.
  const { run, buttonProps } = useTasks<'upload' | 'download' | 'disconnect'>();

  async function download(wipeLocal: boolean) {
    const request = invoke(IpcChannel.IFOOD_DOWNLOAD_CATALOG, { wipeLocal });
    // A failed import has already been reported here, so it gets neither the success toast nor a
    // refresh.
    if (!(await orToast(request, 'Erro na importação', notice))) return;
    toast.success('Cardápio importado do iFood com sucesso!', notice);
    await store.fetchStatus();
  }

  async function upload() {
    const answer = await orToast(invoke(IpcChannel.IFOOD_UPLOAD_CATALOG), 'Erro no envio', notice);
    if (!answer) return;
    // The upload can succeed as a whole while iFood refuses some products, so the answer has to be
    // checked even without an error.
    const { refusedProducts: refused } = answer;
    if (refused.length === 0) toast.success('Cardápio enviado para o iFood com sucesso!', notice);
    else {
      // With two refused products the title ends in "não aceitou 2 produto(s)", and their texts
      // are joined with spaces in the description. The toast stays for 15 seconds (15_000 ms) to
      // leave time to read them.
      const title = `Cardápio enviado, mas o iFood não aceitou ${refused.length} produto(s)`;
      toast.warning(title, { ...notice, description: refused.join(' '), duration: 15_000 });
    }
    // Also runs after a partial refusal, because the other products were sent.
    await store.fetchStatus();
  }

  async function askToDisconnect() {
    const agreed = await confirm({
      title: 'Desconectar do iFood?',
      description: 'Os pedidos do iFood deixam de chegar neste computador até você conectar a loja de novo.',
      confirmText: 'Desconectar',
      variant: 'danger',
    });
    // Awaited so that the task lasts from the question to the end of the request. Declining ends
    // it without any change.
    if (agreed) await disconnect();
  }

  async function toggleWidget(isEnabled: boolean) {
    // The switch shows the store's isWidgetEnabled and keeps no value of its own, so a failure
    // needs a message but nothing to undo here.
    if (!(await store.setWidgetEnabled(isEnabled)))
      toast.error('O widget de chat não pôde ser ligado ou desligado. Tente de novo.');
  }

  // StoreStatus gets readError as a function because the store object of this render may be out of
  // date after an action. Calling getState at that moment gives the latest error.
  return (
    <div className="@container">
      <div className="grid items-start gap-5 @4xl:grid-cols-2">
        <Card title="Gestão Operacional (iFood)">
          <div className="flex flex-col gap-4">
            <StoreStatus
              marketplace={IFOOD}
              store={store}
              readError={() => useIfoodStore.getState().error}
              disabled={buttonProps('disconnect').loading}
            />
            <CatalogExchange
              marketplace={IFOOD}
              download={buttonProps('download')}
              upload={buttonProps('upload')}
              onDownload={(wipeLocal) => run('download', () => download(wipeLocal))}
              onUpload={() => run('upload', upload)}
            />
            <ToggleRow
              label="Widget de Chat iFood"
              sublabel="Exibir botão oficial de chat do iFood flutuante na tela de pedidos."
              checked={store.isWidgetEnabled}
              onChange={(isEnabled) => void toggleWidget(isEnabled)}
            />
            <dl className="flex flex-wrap justify-between gap-x-6 gap-y-3 px-1">
              <div className="min-w-0">
                <dt className="text-muted text-sm">Merchant ID (iFood)</dt>
                <dd className="font-mono text-sm break-all select-all">{status.merchantId}</dd>
              </div>
              <div>
                <dt className="text-muted text-sm">Status Conexão</dt>
                <dd>
                  <PollingStatus isPaused={status.settings.pollingPaused === true} isWell={status.lastPollSuccess} />
                </dd>
              </div>
            </dl>
            <Button {...buttonProps('disconnect')} icon={Unplug} onClick={() => run('disconnect', askToDisconnect)}>
              Desconectar Unidade do iFood
            </Button>
          </div>
        </Card>
        <PayoutCard marketplace={IFOOD} settings={store.settings ?? {}} onChange={store.updateSettings} />
      </div>
    </div>
  );
}

/**
 * A pause takes precedence over the last result: if polling is paused and the last poll failed,
 * the text is "Monitoramento Pausado" and not the error. The caller compares with true, so a
 * missing setting counts as not paused.
 */
function PollingStatus({ isPaused, isWell }: { isPaused: boolean; isWell: boolean }) {
  const [text, colour] = isPaused
    ? ['Monitoramento Pausado', 'bg-line-strong']
    : isWell
      ? ['Monitoramento Online', 'animate-pulse bg-success']
      : ['Erro de Polling', 'bg-danger'];
  return (
    <span className="flex items-center gap-2 font-semibold">
      <span aria-hidden className={cn('size-2.5 rounded-full', colour)} />
      {text}
    </span>
  );
}
