import { useRequest } from '@renderer/lib/useRequest';
import { IpcChannel } from '@shared/types/ipc.types';
import { useEffect, useRef } from 'react';

import { type CardContent, type CardDesign, drawCard, FORMATS } from '../table-cards';
import { useImage } from '../useImage';

interface CardPreviewProps extends Omit<CardContent, 'code'> {
  /** The URL that the QR code contains. It opens the web menu for this table. Null until it is loaded. */
  address: string | null;
  design: CardDesign;
}

/** Shows how a table's QR code card will look when it is printed. */
export function CardPreview({ address, design, table, logo, restaurantName }: CardPreviewProps) {
  const picture = useRequest(IpcChannel.NETWORK_GENERATE_QR_CODE, address ? [{ url: address }] : null);
  const code = useImage(picture.data ?? '');
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    if (code) drawCard(canvas.current!, { table, code, logo, restaurantName }, design);
  }, [code, table, logo, restaurantName, design]);

  const { width, height } = FORMATS[design.format];
  return (
    <section aria-labelledby="card-preview" className="space-y-3">
      <h3 id="card-preview" className="font-semibold">
        Pré-visualização da Imagem
      </h3>
      <canvas
        ref={canvas}
        aria-label="Cartão da mesa"
        style={{ aspectRatio: width / height }}
        className="border-line mx-auto block max-h-100 max-w-full rounded-md border"
      />
      <p className="text-muted text-sm">
        As imagens são geradas em resolução ultra nítida e compactadas em um arquivo ZIP para fácil impressão ou
        compartilhamento.
      </p>
    </section>
  );
}
