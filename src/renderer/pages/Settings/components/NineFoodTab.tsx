/*
 * Shows the 99Food settings in one of four states: a loading skeleton, an error with a retry, the
 * steps for connecting, or the panel of a connected store. The choice follows from
 * `connectionStatus` in the shared store, which is fetched on mount, so the view switches by
 * itself when the store gets a new status. The connected panel runs upload, download and
 * disconnect as named tasks, and each of them reports its result in a toast. Failure texts come
 * either from the answer itself or from the `error` that the store holds after the call.
 */
import { syncNotice } from '@renderer/components/modals/sync-progress';
import { parseDbDate } from '@renderer/lib/format';
import { useIpc } from '@renderer/lib/ipc';
import { useConfirmStore } from '@renderer/stores/confirm-store';
import { useNineFoodStore } from '@renderer/stores/ninefood-store';
import { Button, Card, ErrorState, SkeletonRows, toast } from '@renderer/ui';
import type { NineFoodStatus } from '@shared/channels/ninefood';
import { IpcChannel } from '@shared/types/ipc.types';
import { Unplug } from 'lucide-react';
import { useEffect } from 'react';

import { CatalogExchange } from './marketplaces/CatalogExchange';
import { NINEFOOD } from './marketplaces/marketplaces';
import { PayoutCard } from './marketplaces/PayoutCard';
import { StoreStatus } from './marketplaces/StoreStatus';
import { TakeOverCard } from './marketplaces/TakeOverCard';
import { useTasks } from './marketplaces/useTasks';
import { NineFoodConfirmMethod } from './NineFoodConfirmMethod';
import { NineFoodPairing } from './NineFoodPairing';

/** Connects the restaurant's store at 99Food, and edits its settings. */
export default function NineFoodTab() {
  const { invoke } = useIpc();
  const { connectionStatus, error, fetchStatus } = useNineFoodStore();
  // `void` drops the promise, because React would take a returned value as the effect's cleanup
  // function.
  useEffect(() => void fetchStatus(), [fetchStatus]);

  // Until the status is known, don't show the steps for connecting: the store may already be connected.
  if (!connectionStatus) return error ? <ErrorState message={error} onRetry={fetchStatus} /> : <SkeletonRows />;
  // `PairedStore` is mounted only from here, so its own fetch of the merchant status doesn't run
  // for a store that isn't connected.
  if (connectionStatus.connected) return <PairedStore status={connectionStatus} />;
  // The take-over card is added above the pairing steps and doesn't replace them, so the user can
  // still pair from scratch. After a take-over, `fetchStatus` runs again, and a connected status
  // then swaps this view for `PairedStore`.
  return (
    <div className="flex flex-col gap-5">
      {connectionStatus.pairedElsewhere && (
        <TakeOverCard
          marketplace={NINEFOOD}
          takeOver={() => invoke(IpcChannel.NINEFOOD_TAKE_OVER)}
          onDone={fetchStatus}
        />
      )}
      <NineFoodPairing />
    </div>
  );
}

/**
 * The same toast options for both catalog transfers. The toasts for disconnecting don't use them.
 */
const notice = syncNotice('99food');
/**
 * Reads the error at the moment of the call. The `store` object in a handler belongs to the render
 * in which the handler was created, so after an `await` its `error` could still be the old one.
 */
const readError = () => useNineFoodStore.getState().error;

/**
 * `status` comes from the parent, which has already checked that the store is connected. The live
 * actions and the merchant's state come from the store hook instead.
 */
function PairedStore({ status }: { status: NineFoodStatus }) {
  const store = useNineFoodStore();
  const { fetchMerchantStatus } = store;
  useEffect(() => void fetchMerchantStatus(), [fetchMerchantStatus]);
  const { confirm } = useConfirmStore();
  // Each action has its own name, so each button gets its own state. The state of 'disconnect' is
  // also used to disable `StoreStatus` while the store is being disconnected.
  const { run, buttonProps } = useTasks<'upload' | 'download' | 'disconnect'>();

  // `syncCatalog` reports only success or failure, so the reason has to be read from the store,
  // and only after the `await`.
  async function upload() {
    if (await store.syncCatalog()) toast.success('Cardápio sincronizado na 99Food com sucesso (API v3)!', notice);
    else toast.error(`Erro ao sincronizar catálogo: ${readError()}`, notice);
  }

  // Unlike `syncCatalog`, this call returns its error and its counts in the answer, so `readError`
  // isn't needed. `wipeLocal` is the choice made in `CatalogExchange` and is passed on unchanged.
  async function download(wipeLocal: boolean) {
    const answer = await store.downloadCatalog(wipeLocal);
    // Returning here also narrows the type of `answer`: below this line it is a successful one.
    if (!answer.success) return toast.error(`Erro ao baixar catálogo: ${answer.error}`, notice);
    const { importedCategories: categories, importedProducts: products } = answer;
    toast.success(
      `Catálogo baixado com sucesso! ${categories} categorias e ${products} produtos importados/atualizados.`,
      notice,
    );
  }

  // The question is part of the task that is given to `run`, so the task ends only when the user
  // has answered and any request has finished.
  async function disconnect() {
    const agreed = await confirm({
      title: 'Tem certeza que deseja remover a integração com o 99Food?',
      description: 'Os pedidos do 99Food deixam de chegar neste computador até você conectar a loja de novo.',
      confirmText: 'Desconectar',
      variant: 'danger',
    });
    // Nothing has been sent yet, so cancelling leaves the connection as it is and shows no toast.
    if (!agreed) return;
    if (await store.disconnect()) toast.success('Integração removida.');
    else toast.error(`Erro ao desconectar: ${readError()}`);
  }

  // A missing shop name falls back to a general label. If `parseDbDate` gives no date, the
  // optional call yields undefined, and 'Nunca sincronizado' is shown.
  return (
    <div className="@container">
      <div className="grid items-start gap-5 @4xl:grid-cols-2">
        <Card title="Gestão Operacional (99Food)">
          <div className="flex flex-col gap-4">
            <StoreStatus
              marketplace={NINEFOOD}
              store={store}
              readError={readError}
              disabled={buttonProps('disconnect').loading}
            />
            <CatalogExchange
              marketplace={NINEFOOD}
              isUndecided={status.isUndecided}
              download={buttonProps('download')}
              upload={buttonProps('upload')}
              onDownload={(wipeLocal) => run('download', () => download(wipeLocal))}
              onUpload={() => run('upload', upload)}
            />
            <dl className="flex flex-wrap justify-between gap-x-6 gap-y-3 px-1">
              <div className="min-w-0">
                <dt className="text-muted text-sm">Loja Conectada</dt>
                <dd className="font-semibold">{status.shopName ?? 'Restaurante 99Food'}</dd>
                <dd className="text-muted font-mono text-sm break-all">
                  Shop ID: <span className="select-all">{status.shopId}</span>
                </dd>
              </div>
              <div>
                <dt className="text-muted text-sm">Última Sincronização</dt>
                <dd className="font-semibold">
                  {parseDbDate(status.lastSyncAt)?.toLocaleString('pt-BR') ?? 'Nunca sincronizado'}
                </dd>
              </div>
            </dl>
            <Button {...buttonProps('disconnect')} icon={Unplug} onClick={() => run('disconnect', disconnect)}>
              Desconectar Loja do 99Food
            </Button>
          </div>
        </Card>
        <PayoutCard marketplace={NINEFOOD} settings={status.settings} onChange={store.updateSettings} />
        <NineFoodConfirmMethod method={status.settings.confirmMethod} />
      </div>
    </div>
  );
}
