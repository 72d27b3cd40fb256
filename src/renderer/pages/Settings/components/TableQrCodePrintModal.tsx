/*
 * Lets the user design table cards with QR codes and downloads the selected ones as a ZIP of
 * images. The design outlives the dialog, while the selection and the requests start anew at each
 * opening. The restaurant supplies the name and logo, and the menu request supplies the address
 * that each table's URL is built from. On download, the cards are drawn one after another, packed,
 * and saved, and then the dialog closes.
 */
import { download } from '@renderer/lib/download';
import { orThrow } from '@renderer/lib/errors';
import { resolveImageUrl } from '@renderer/lib/image-url';
import { useIpc } from '@renderer/lib/ipc';
import { useRequest } from '@renderer/lib/useRequest';
import { Button, Dialog, Notice, toast, usePending } from '@renderer/ui';
import { SHARED_CONFIG } from '@shared/constants';
import { IpcChannel } from '@shared/types/ipc.types';
import type { DiningTable } from '@shared/types/records';
import { downloadZip } from 'client-zip';
import { Download } from 'lucide-react';
import { useState } from 'react';

import { archiveName, type CardDesign, cardFileName, FORMATS, loadImage, renderTableQrImage } from '../table-cards';
import { useImage } from '../useImage';
import { CardDesignFields } from './CardDesignFields';
import { CardPreview } from './CardPreview';
import { TableChoice } from './TableChoice';

interface TableQrCodePrintModalProps {
  isOpen: boolean;
  onClose: () => void;
  tables: readonly DiningTable[];
}

/** Creates a printable card for each table, with a QR code that opens the web menu for that table. */
export function TableQrCodePrintModal({ isOpen, ...rest }: TableQrCodePrintModalProps) {
  // This component stays mounted while the dialog is closed, so the chosen design is kept for the next opening.
  const [design, setDesign] = useState<CardDesign>({
    format: '15x10',
    theme: 'dark-premium',
    showLogo: true,
    logoSize: 'lg',
    showName: true,
    showLabel: true,
  });
  // The content is mounted only while the dialog is open. That is what resets the selection to all
  // tables and fetches the restaurant and the address again.
  return isOpen && <TableCards {...rest} design={design} onDesign={setDesign} />;
}

interface TableCardsProps extends Omit<TableQrCodePrintModalProps, 'isOpen'> {
  design: CardDesign;
  onDesign: (design: CardDesign) => void;
}

function TableCards({ tables, onClose, design, onDesign }: TableCardsProps) {
  const { invoke } = useIpc();
  // The function runs only on mounting, so it selects the tables known at that moment. A table
  // that is added to the list while the dialog is open isn't selected.
  const [chosen, setChosen] = useState(() => new Set(tables.map(({ id }) => id)));
  const restaurant = useRequest(IpcChannel.RESTAURANT_GET, []);
  const menu = useRequest('license:getSlug', []);
  const name = restaurant.data?.name ?? '';
  const logoAddress = resolveImageUrl(restaurant.data?.logoPath);
  // This image is only for the preview. The download loads the logo itself, so it doesn't depend
  // on whether the preview has finished loading.
  const shownLogo = useImage(logoAddress);
  // The menu data must be there, but for the restaurant it is enough that its request has ended.
  // If that one failed, cards can still be made, with an empty name and no logo.
  const isLoaded = Boolean(menu.data) && !restaurant.loading;
  // Only whether there is an error matters, because the notice has a fixed text. Its button
  // repeats both requests, whichever of them failed.
  const error = menu.error ?? restaurant.error;

  // Appends the table's number, not its id, so table 5 gets an address that ends in `/mesa/5`. It
  // asks for nothing but the number, so the preview can pass a made-up table 1 when the list is
  // empty.
  const addressOf = ({ number }: Pick<DiningTable, 'number'>) =>
    `${menu.data?.address ?? `${SHARED_CONFIG.CARDAPIO_URL}/cardapio/restaurante`}/mesa/${number}`;

  // Draws one card. The main process creates the QR code, which is loaded as an image and then
  // combined with the logo and the name. The logo is a parameter so that it is loaded once for all
  // cards.
  async function draw(table: DiningTable, logo: HTMLImageElement | null): Promise<Blob> {
    const code = await loadImage(await orThrow(invoke(IpcChannel.NETWORK_GENERATE_QR_CODE, { url: addressOf(table) })));
    // A card may lack its logo but not its code. The error ends the whole download, so no ZIP is
    // made with a card missing.
    if (!code) throw new Error(`O QR Code da mesa ${table.number} não pôde ser lido`);
    return renderTableQrImage({ table, code, logo, restaurantName: name }, design);
  }

  // `generating` is true while this function runs. It disables the buttons and marks the dialog as
  // busy.
  const [generating, generate] = usePending(async () => {
    // The loading message and the result share this id, so the result takes the place of the
    // loading message.
    const id = 'table-cards';
    toast.loading('Gerando imagens em alta definição...', { id });
    try {
      // `loadImage` returns null if the logo can't be loaded. The cards are then made without it.
      const logo = logoAddress ? await loadImage(logoAddress) : null;
      const files: { name: string; input: Blob }[] = [];
      // Goes through `tables` instead of `chosen`, so the files follow the order of the list and
      // not the order of the clicks. Each card is finished before the next one starts.
      for (const table of tables.filter((each) => chosen.has(each.id))) {
        files.push({ name: cardFileName(table, design.format), input: await draw(table, logo) });
      }
      // `downloadZip` returns a `Response`, whose `blob()` collects the whole archive in memory
      // before the download starts.
      download(await downloadZip(files).blob(), archiveName(name, design.format));
      toast.success(`${files.length} imagens geradas e baixadas no arquivo ZIP com sucesso!`, { id });
      // Closes only after success. After an error the dialog stays open with the same selection
      // and design, so the user can try again.
      onClose();
    } catch (failure) {
      console.error('Falha ao gerar ZIP de imagens:', failure);
      toast.error('Erro ao gerar o pacote ZIP com as imagens.', { id });
    }
  });

  return (
    <Dialog
      size="xl"
      title="Gerar QR Codes das Mesas"
      description="Personalize o design e baixe todas as imagens em alta resolução em um arquivo ZIP."
      onClose={onClose}
      busy={generating}
      footer={
        <>
          <p className="text-muted mr-auto self-center text-sm">
            Total selecionado: <strong className="text-ink">{chosen.size}</strong> imagem(ns) em formato{' '}
            {FORMATS[design.format].name} (PNG).
          </p>
          <Button onClick={onClose} disabled={generating}>
            Cancelar
          </Button>
          <Button
            variant="primary"
            icon={Download}
            onClick={generate}
            // The QR codes contain the web menu's URL, so they can't be created before it is loaded.
            disabled={generating || chosen.size === 0 || !isLoaded}
          >
            {generating ? 'Gerando e Compactando...' : `Gerar e Baixar ${chosen.size} Imagens (ZIP)`}
          </Button>
        </>
      }
    >
      {error && (
        <Notice
          tone="danger"
          className="mb-4"
          action={
            <Button size="sm" onClick={() => Promise.all([menu.reload(), restaurant.reload()])}>
              Tentar novamente
            </Button>
          }
        >
          Erro ao carregar configurações do cardápio digital.
        </Notice>
      )}
      {menu.data && !menu.data.address && (
        <Notice tone="warning" className="mb-4">
          Este restaurante ainda não tem um cardápio digital: saia e entre de novo com e-mail e senha antes de imprimir
          os cartões.
        </Notice>
      )}
      <div className="grid gap-8 *:min-w-0 md:grid-cols-[1fr_20rem]">
        <div className="space-y-6">
          <CardDesignFields design={design} onChange={onDesign} />
          <TableChoice tables={tables} chosen={chosen} onChange={setChosen} />
        </div>
        <CardPreview
          address={isLoaded ? addressOf(tables[0] ?? { number: 1 }) : null}
          table={tables[0] ?? { number: 1, label: 'Mesa 01' }}
          logo={shownLogo}
          restaurantName={name}
          design={design}
        />
      </div>
    </Dialog>
  );
}
