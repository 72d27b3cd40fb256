import { useConfirmStore } from '@renderer/stores/confirm-store';
import { Badge, Button, Dialog } from '@renderer/ui';
import { CloudDownload, CloudUpload } from 'lucide-react';
import { useState } from 'react';

import type { Marketplace } from './marketplaces';

interface CatalogExchangeProps {
  marketplace: Marketplace;
  /**
   * True while the marketplace's menu has dishes or options that ZarnFood doesn't know. Until staff import or replace
   * that menu, ZarnFood only switches dishes on and off there, and sends no prices or new dishes.
   */
  isUndecided?: boolean;
  /** Props for the button that imports the marketplace's menu. */
  download: { loading: boolean; disabled: boolean };
  /** Props for the button that replaces the marketplace's menu. */
  upload: { loading: boolean; disabled: boolean };
  onDownload: (wipeLocal: boolean) => unknown;
  onUpload: () => unknown;
}

/** Two buttons: one imports the marketplace's menu into ZarnFood, the other replaces it with ZarnFood's menu. */
export function CatalogExchange({
  marketplace,
  isUndecided = false,
  download,
  upload,
  onDownload,
  onUpload,
}: CatalogExchangeProps) {
  const { confirm } = useConfirmStore();
  const [isAsking, setIsAsking] = useState(false);

  function start(wipeLocal: boolean) {
    setIsAsking(false);
    void onDownload(wipeLocal);
  }

  async function askToUpload() {
    const agreed = await confirm({
      title: `Subir Cardápio para o ${marketplace.name}`,
      description: `Atenção: Isso excluirá o cardápio existente ${marketplace.at} e cadastrará o cardápio local completamente novo para evitar duplicidade de itens e categorias. Esta operação pode levar alguns minutos. Deseja continuar?`,
      confirmText: 'Sim, Subir Novo',
      variant: 'warning',
    });
    if (agreed) await onUpload();
  }

  return (
    <section className="border-line rounded-lg border p-4">
      <h3 className="flex flex-wrap items-center gap-2 font-semibold">
        Cardápio ZarnFood ↔ {marketplace.name}
        <Badge tone={isUndecided ? 'warning' : 'success'}>
          {isUndecided ? 'Aguardando sua escolha' : 'Sincronização Ativa'}
        </Badge>
      </h3>
      <div className="mt-3 flex flex-wrap gap-2 *:flex-1 *:px-2 *:text-sm">
        <Button {...download} icon={CloudDownload} onClick={() => setIsAsking(true)}>
          Baixar Catálogo
        </Button>
        <Button {...upload} icon={CloudUpload} onClick={askToUpload}>
          Subir Catálogo
        </Button>
      </div>
      {isAsking && <DownloadDialog marketplace={marketplace} onChoose={start} onClose={() => setIsAsking(false)} />}
    </section>
  );
}

interface DownloadDialogProps {
  marketplace: Marketplace;
  onChoose: (wipeLocal: boolean) => void;
  onClose: () => void;
}

function DownloadDialog({ marketplace, onChoose, onClose }: DownloadDialogProps) {
  return (
    <Dialog
      size="sm"
      icon={CloudDownload}
      tone="warning"
      title={`Baixar Catálogo do ${marketplace.name}`}
      onClose={onClose}
      initialFocus="dialog"
    >
      <p className="text-center text-pretty">
        Você está prestes a importar {marketplace.storedMenu} para o banco de dados do ZarnFood. Deseja{' '}
        <strong className="text-danger">APAGAR todo o seu cardápio local</strong> antes, ou prefere apenas{' '}
        <strong>MESCLAR os itens novos</strong>?
      </p>
      <div className="mt-5 flex flex-col gap-2">
        <Button variant="primary" onClick={() => onChoose(false)}>
          Apenas Adicionar / Mesclar Novos Itens
        </Button>
        <Button variant="danger" onClick={() => onChoose(true)}>
          Apagar Banco Local e Importar Limpo
        </Button>
        <Button onClick={onClose}>Cancelar Operação</Button>
      </div>
    </Dialog>
  );
}
