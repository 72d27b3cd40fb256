import { cn } from '@renderer/lib/cn';
import { resolveImageUrl } from '@renderer/lib/image-url';
import type { ProductSummary } from '@shared/channels/menu';
import { UtensilsCrossed } from 'lucide-react';

interface ProductPictureProps extends Pick<ProductSummary, 'imagePath'> {
  /** Classes that set the picture's size. */
  className: string;
}

export const ProductPicture = ({ imagePath, className }: ProductPictureProps) =>
  imagePath ? (
    <img
      src={resolveImageUrl(imagePath)}
      alt=""
      loading="lazy"
      className={cn('bg-sunken shrink-0 rounded-md object-cover', className)}
    />
  ) : (
    <span className={cn('bg-sunken text-muted flex shrink-0 items-center justify-center rounded-md', className)}>
      <UtensilsCrossed aria-hidden className="size-[45%]" />
    </span>
  );
