import { cn, orToast, resolveImageUrl, useIpc } from '@renderer/lib';
import { IconButton } from '@renderer/ui';
import { ImageIcon, ImagePlus, X } from 'lucide-react';

import { useIsUnmounted } from '../../../components/Menu/useIsUnmounted';

export function useImagePicker(onPicked: (imagePath: string) => void) {
  const { invoke } = useIpc();
  const isUnmounted = useIsUnmounted();
  return async () => {
    const imagePath = await orToast(invoke('app:uploadImage', 'products'), 'Erro ao selecionar imagem');
    if (imagePath && !isUnmounted()) onPicked(imagePath);
  };
}

interface PictureProps {
  imagePath: string;
  removeLabel: string;
  onRemove: () => void;
  className?: string;
}

export function Picture({ imagePath, removeLabel, onRemove, className }: PictureProps) {
  return (
    <div
      className={cn(
        'group/picture relative flex shrink-0 items-center justify-center rounded-lg border border-line bg-sunken text-muted',
        className,
      )}
    >
      {imagePath ? (
        <>
          <img src={resolveImageUrl(imagePath)} alt="" className="size-full rounded-lg object-cover" />
          <IconButton
            icon={X}
            label={removeLabel}
            size="sm"
            variant="secondary"
            onClick={onRemove}
            className="absolute -top-2 -right-2 size-7 scale-0 rounded-full transition-transform group-focus-within/picture:scale-100 group-hover/picture:scale-100 pointer-coarse:scale-100"
          />
        </>
      ) : (
        <ImageIcon aria-hidden className="size-10" />
      )}
    </div>
  );
}

interface OptionPictureProps {
  imagePath: string;
  onChange: (imagePath: string) => void;
}

export function OptionPicture({ imagePath, onChange }: OptionPictureProps) {
  const pick = useImagePicker(onChange);
  if (imagePath) {
    return (
      <Picture imagePath={imagePath} removeLabel="Remover foto" onRemove={() => onChange('')} className="size-11" />
    );
  }
  return <IconButton icon={ImagePlus} label="Escolher foto" variant="secondary" onClick={pick} />;
}
