import { ChevronLeft, ChevronRight } from 'lucide-react';
import { useEffect } from 'react';

import { IconButton } from './IconButton';

export interface PaginationProps {
  /** Starts at 1. */
  page: number;
  pageCount: number;
  onChange: (page: number) => void;
}

/** Draws nothing when everything fits on one page. */
export function Pagination({ page, pageCount, onChange }: PaginationProps) {
  const lastPage = Math.max(1, pageCount);
  // Its last entry may be gone by now: the list goes on with what is left.
  useEffect(() => {
    if (page > lastPage) onChange(lastPage);
  });
  if (pageCount <= 1) return null;
  return (
    <nav aria-label="Páginas" className="flex items-center justify-center gap-3 py-3">
      <IconButton
        icon={ChevronLeft}
        label="Página anterior"
        variant="secondary"
        disabled={page <= 1}
        onClick={() => onChange(page - 1)}
      />
      <span className="text-muted" aria-live="polite">
        Página <strong className="text-ink">{page}</strong> de <strong className="text-ink">{pageCount}</strong>
      </span>
      <IconButton
        icon={ChevronRight}
        label="Próxima página"
        variant="secondary"
        disabled={page >= pageCount}
        onClick={() => onChange(page + 1)}
      />
    </nav>
  );
}
