import { FileText } from 'lucide-react';
import { useCallback } from 'react';

interface FilePictureProps {
  file: File;
  alt: string;
  className?: string;
}

/** Shows a preview of a file that isn't sent yet: the picture itself, or an icon for any other file. */
export function FilePicture({ file, alt, className }: FilePictureProps) {
  const show = useCallback(
    (picture: HTMLImageElement) => {
      const address = URL.createObjectURL(file);
      picture.src = address;
      return () => URL.revokeObjectURL(address);
    },
    [file],
  );
  if (!isPicture(file)) return <FileText aria-hidden className="size-8 shrink-0" />;
  return <img ref={show} alt={alt} className={className} />;
}

export const isPicture = ({ type }: File): boolean => type.startsWith('image/');
