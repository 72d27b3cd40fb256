import { cn } from '@renderer/lib/cn';
import { orToast } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import { Button, Dialog, ProgressBar, toast } from '@renderer/ui';
import type { SyncProgress, SyncProviderName } from '@shared/channels/catalog-sync';
import { IpcChannel } from '@shared/types/ipc.types';
import { CircleAlert, CircleCheck, Copy, LoaderCircle, Send } from 'lucide-react';
import { useEffect, useState } from 'react';

import { followSync, SYNC_PROVIDERS, type SyncEntries } from './sync-progress';

const UNKNOWN_ERROR = 'Erro interno desconhecido na comunicação com os servidores da API.';

/** Shows the progress of sending menu changes to iFood, 99Food and the web menu. */
export function CatalogSyncProgressModal() {
  const entries = useSyncProgress();
  const [details, setDetails] = useState<{ title: string; error: string } | null>(null);
  const rows = Object.entries(entries) as [SyncProviderName, SyncProgress][];

  return (
    <>
      {rows.length > 0 && (
        <section
          aria-label="Sincronização de Cardápio"
          // Only the card's buttons can be clicked. Other clicks go to the page behind the card.
          className="border-line bg-surface pointer-events-none fixed bottom-6 left-6 z-40 w-90 max-w-[calc(100vw-3rem)] rounded-xl border shadow-lg transition-[opacity,translate] duration-250 md:left-22 starting:translate-y-5 starting:opacity-0 [&_button]:pointer-events-auto"
        >
          <h2 className="border-line flex items-center gap-2 border-b px-4 py-3 text-sm font-bold tracking-wide uppercase">
            {rows.some(([, { inProgress }]) => inProgress) ? (
              <LoaderCircle aria-hidden className="text-brand size-5 animate-spin" />
            ) : rows.every(([, { success }]) => success) ? (
              <CircleCheck aria-hidden className="text-success size-5" />
            ) : (
              <CircleAlert aria-hidden className="text-danger size-5" />
            )}
            Sincronização de Cardápio
          </h2>
          <ul className="divide-line divide-y">
            {rows.map(([provider, progress]) => (
              <ProviderRow
                key={provider}
                provider={provider}
                progress={progress}
                onShowError={() =>
                  setDetails({ title: SYNC_PROVIDERS[provider].title, error: progress.error || UNKNOWN_ERROR })
                }
              />
            ))}
          </ul>
        </section>
      )}
      {details && <ErrorDetails {...details} onClose={() => setDetails(null)} />}
    </>
  );
}

function useSyncProgress(): SyncEntries {
  const { on } = useIpc();
  const [entries, setEntries] = useState<SyncEntries>({});
  useEffect(() => followSync(on, setEntries), [on]);
  return entries;
}

interface ProviderRowProps {
  provider: SyncProviderName;
  progress: SyncProgress;
  onShowError: () => void;
}

function ProviderRow({ provider, progress, onShowError }: ProviderRowProps) {
  const { title, tint, icon: Icon } = SYNC_PROVIDERS[provider];
  const { current, total, inProgress } = progress;
  const { word, text, look } = describe(progress);
  return (
    <li className={cn('px-4 py-3', tint)}>
      <p className="flex items-center gap-2 font-semibold">
        <Icon aria-hidden className="size-5 text-(--tint)" />
        {title}
        <span className={cn('ml-auto text-sm', look)}>{word}</span>
      </p>
      <p className={cn('mt-1 text-sm text-muted', !inProgress && !progress.success && 'font-semibold text-danger')}>
        {text}
      </p>
      {inProgress && !progress.isQueued && current !== undefined && total !== undefined && total > 1 && (
        <div className="mt-2">
          <p className="text-muted flex justify-between text-xs">
            <span>
              {current} de {total}
            </span>
            <span>{percentage(current, total)}%</span>
          </p>
          <ProgressBar label={title} value={percentage(current, total)} className="mt-1" />
        </div>
      )}
      {!inProgress && !progress.success && (
        <Button size="sm" onClick={onShowError} className="mt-2">
          Visualizar Erro
        </Button>
      )}
    </li>
  );
}

function describe({ inProgress, success, isQueued, step }: SyncProgress) {
  if (!inProgress) {
    return success
      ? { word: 'Concluído', text: 'Sincronizado com sucesso!', look: 'text-success' }
      : { word: 'Erro', text: 'Falha na sincronização.', look: 'text-danger' };
  }
  return isQueued
    ? { word: 'Na fila', text: step || 'Aguardando fila de prioridade...', look: 'text-muted' }
    : { word: 'Sincronizando', text: step || 'Processando...', look: 'text-(--tint)' };
}

const percentage = (current: number, total: number) => (total > 0 ? Math.round((current / total) * 100) : 0);

function ErrorDetails({ title, error, onClose }: { title: string; error: string; onClose: () => void }) {
  const { invoke } = useIpc();

  async function report() {
    const details = { errorName: 'CatalogSync', errorMessage: error, action: `Sincronização de cardápio: ${title}` };
    const sent = await orToast(invoke(IpcChannel.SYSTEM_REPORT_ERROR, details), 'Erro ao enviar o relatório');
    if (sent) toast.success('Relatório enviado ao suporte.');
  }

  async function copy() {
    try {
      await navigator.clipboard.writeText(error);
      toast.success('Erro copiado para a área de transferência!');
    } catch {
      toast.error('Falha ao copiar erro.');
    }
  }

  return (
    <Dialog
      title="Detalhes do Erro"
      description={`Plataforma: ${title}`}
      onClose={onClose}
      footer={
        <>
          <Button icon={Copy} onClick={copy}>
            Copiar
          </Button>
          <Button icon={Send} onClick={report}>
            Reportar Erro
          </Button>
          <Button variant="primary" onClick={onClose}>
            Fechar
          </Button>
        </>
      }
    >
      <pre className="bg-sunken text-danger max-h-55 overflow-auto rounded-md p-3 font-mono text-sm wrap-anywhere whitespace-pre-wrap select-text">
        {error}
      </pre>
    </Dialog>
  );
}
