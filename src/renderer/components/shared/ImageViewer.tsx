import { Dialog } from '@base-ui/react/dialog';
import { IconButton } from '@renderer/ui';
import { X } from 'lucide-react';

interface ImageLightboxProps {
  src: string;
  alt: string;
  onClose: () => void;
}

/** Shows an enlarged photo above the page or the dialog from which it was opened. */
export function ImageLightbox({ src, alt, onClose }: ImageLightboxProps) {
  return (
    <Dialog.Root open onOpenChange={(open) => !open && onClose()}>
      <Dialog.Portal>
        <Dialog.Backdrop
          forceRender
          className="bg-backdrop fixed inset-0 z-60 backdrop-blur-md transition-opacity duration-300 data-starting-style:opacity-0"
        />
        <Dialog.Popup
          aria-label={alt}
          // Escape closes only the photo, not the dialog behind it.
          onKeyDown={(event) => {
            if (event.key !== 'Escape') return;
            event.stopPropagation();
            onClose();
          }}
          className="fixed inset-8 z-60 mx-auto flex max-w-5xl items-center justify-center transition-opacity duration-500 outline-none data-starting-style:opacity-0 sm:inset-12"
        >
          <img
            src={src}
            alt={alt}
            className="max-h-full max-w-full rounded-lg object-contain shadow-lg transition-transform duration-500 in-data-starting-style:scale-95"
          />
          <IconButton
            icon={X}
            label="Fechar"
            variant="secondary"
            onClick={onClose}
            className="fixed top-6 right-6 rounded-full"
          />
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
  );
}
