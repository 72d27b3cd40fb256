/*
 * Fetches one photo through the back end and shows it in a box whose size the caller sets with
 * `className`. The box has three states: a spinner while loading, a thumbnail that opens the
 * lightbox, and a button to try again. All of them share the classes in `box`, so the layout
 * around the photo stays put when the state changes.
 */
import { ImageLightbox } from '@renderer/components/shared/ImageViewer';
import { cn } from '@renderer/lib/cn';
import { useRequest } from '@renderer/lib/useRequest';
import { IpcChannel } from '@shared/types/ipc.types';
import { Clock, Eye, ImageOff } from 'lucide-react';
import { useState } from 'react';

interface EvidenceImageProps {
  /** The photo's URL at the marketplace. Only the back end can download it, because that needs a token. */
  url: string;
  alt: string;
  className?: string;
}

/** Shows a photo that the customer has sent. A click opens it in full size. */
export function EvidenceImage({ url, alt, className }: EvidenceImageProps) {
  const picture = useRequest(IpcChannel.IFOOD_FETCH_EVIDENCE, [{ url }]);
  const [isOpen, setIsOpen] = useState(false);
  // Used directly as the `src` of an image, so it has to be a complete URL that includes the media
  // type, not bare Base64 text.
  const source = picture.data?.base64;
  const box = cn('flex items-center justify-center overflow-hidden rounded-md', className);

  // Tested before `loading`, so a photo that is already there stays visible whatever the request
  // is doing.
  if (source) {
    return (
      <>
        <button
          type="button"
          title="Visualizar Evidência"
          onClick={() => setIsOpen(true)}
          className={cn(box, 'group relative')}
        >
          <img src={source} alt={alt} className="size-full object-cover" />
          <span
            aria-hidden
            className="bg-ink/60 text-surface absolute inset-0 flex items-center justify-center opacity-0 transition-opacity group-hover:opacity-100"
          >
            <Eye className="size-6" />
          </span>
        </button>
        {isOpen && <ImageLightbox src={source} alt={alt} onClose={() => setIsOpen(false)} />}
      </>
    );
  }
  if (picture.loading) {
    return (
      <output aria-label={`${alt}: carregando`} className={cn(box, 'animate-pulse bg-ink/8 text-muted')}>
        <Clock aria-hidden className="size-4 animate-spin" />
      </output>
    );
  }
  // Reached when the request is over and there is no picture, whether it failed or its reply
  // contained none. A click repeats the request.
  return (
    <button
      type="button"
      title="A foto não pôde ser carregada. Tentar de novo"
      aria-label={`${alt}: tentar carregar de novo`}
      onClick={picture.reload}
      className={cn(box, 'bg-danger/10 text-danger/70')}
    >
      <ImageOff aria-hidden className="size-6" />
    </button>
  );
}
