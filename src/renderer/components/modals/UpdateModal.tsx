import { orReason } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import { useUpdateStore } from '@renderer/stores/update-store';
import { Button, Dialog, Notice, ProgressBar, toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { Download } from 'lucide-react';

const TOAST_MS = 3000;

/** Offers a new version of the program on every page, until the user installs or postpones it. */
export function UpdateModal() {
  const { status, isIgnored, latestVersion, progress, setIgnored, setStatus, setProgress, setDownloadPath } =
    useUpdateStore();
  const { invoke } = useIpc();
  if (isIgnored || (status !== 'available' && status !== 'downloading')) return null;
  const downloading = status === 'downloading';

  async function update() {
    setProgress(0);
    setStatus('downloading');
    const failure = 'Ocorreu um erro no download da atualização.';
    const download = await orReason(invoke(IpcChannel.SYSTEM_DOWNLOAD_UPDATE), failure);
    if (!download) return setStatus('available');
    setDownloadPath(download.path);
    setStatus('ready');
    toast.info('Iniciando instalador...', { duration: TOAST_MS });
    const installation = invoke(IpcChannel.SYSTEM_INSTALL_UPDATE, { filePath: download.path });
    if (!(await orReason(installation, failure))) setStatus('available');
  }

  return (
    <Dialog
      size="sm"
      icon={Download}
      title={`ZarnFood ${latestVersion} está pronta!`}
      description={
        downloading ? 'Baixando a nova versão em segurança...' : 'Uma nova versão cheia de melhorias foi detectada.'
      }
      busy={downloading}
      closeOnBackdrop={false}
      onClose={() => setIgnored(true)}
      footer={
        <>
          <Button disabled={downloading} onClick={() => setIgnored(true)}>
            Lembrar Próxima Vez
          </Button>
          <Button variant="primary" disabled={downloading} onClick={() => void update()}>
            {downloading ? 'Baixando...' : 'Atualizar Agora'}
          </Button>
        </>
      }
    >
      {downloading ? (
        <div className="flex flex-col gap-2">
          <p className="flex justify-between font-semibold">
            Progresso do Download <span>{progress}%</span>
          </p>
          <ProgressBar label="Progresso do Download" value={progress} />
          <p className="text-muted text-center text-sm">O aplicativo será reiniciado em breve</p>
        </div>
      ) : (
        <Notice tone="success" title="Atualização Segura">
          A nossa atualização não prejudica suas mesas abertas, configurações ou histórico de caixa. Fique tranquilo!
        </Notice>
      )}
    </Dialog>
  );
}
