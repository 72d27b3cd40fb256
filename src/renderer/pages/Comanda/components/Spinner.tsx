import { LoaderCircle } from 'lucide-react';

export const Spinner = ({ className = 'size-5' }: { className?: string }) => (
  <LoaderCircle aria-hidden className={`shrink-0 animate-spin ${className}`} />
);

/** Shown on a page until its data have arrived for the first time. */
export const Loading = () => (
  <output aria-label="Carregando" className="text-brand flex justify-center py-20">
    <Spinner className="size-9" />
  </output>
);
