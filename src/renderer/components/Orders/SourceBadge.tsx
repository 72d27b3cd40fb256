/*
 * Turns an order's source into a small picture: `cardapio` is drawn as an icon on a coloured tile,
 * the other sources are looked up in a table of images.
 */
import ninefood from '@renderer/assets/sources/99food.svg';
import counter from '@renderer/assets/sources/counter.svg';
import ifood from '@renderer/assets/sources/ifood.svg';
import table from '@renderer/assets/sources/table.svg';
import whatsapp from '@renderer/assets/sources/whatsapp.svg';
import { cn } from '@renderer/lib/cn';
import { BookOpen } from 'lucide-react';

/**
 * `cardapio` has no entry because it is drawn without an image file. `manual` shares the picture
 * of the counter.
 */
export const SOURCE_BADGE_IMAGES: Readonly<Record<string, { img: string }>> = {
  whatsapp: { img: whatsapp },
  ifood: { img: ifood },
  '99food': { img: ninefood },
  counter: { img: counter },
  manual: { img: counter },
  table: { img: table },
};

interface SourceBadgeProps {
  /** The order's source, or "table" for an order at a table. */
  source: string | null | undefined;
  className?: string;
}

/** The logo of the place where an order came from, such as iFood or the counter. */
export function SourceBadge({ source, className }: SourceBadgeProps) {
  const look = cn('size-8 shrink-0 rounded-md object-cover', className);
  if (source === 'cardapio') {
    return (
      <span
        title="Cardápio Digital"
        className={cn('bg-source-cardapio inline-flex items-center justify-center text-on-source', look)}
      >
        <BookOpen aria-hidden className="size-3/5" />
        <span className="sr-only">Cardápio Digital</span>
      </span>
    );
  }
  // `Object.hasOwn` keeps inherited names such as "toString" from counting as sources. A missing
  // or unknown source gets the table's picture, but an unknown one keeps its own name as the
  // alternative text.
  const known = source && Object.hasOwn(SOURCE_BADGE_IMAGES, source) ? source : 'table';
  return <img src={SOURCE_BADGE_IMAGES[known]!.img} alt={source ?? ''} className={look} />;
}
