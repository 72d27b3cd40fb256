import { ChevronLeft, ChevronRight } from 'lucide-react';
import { useEffect } from 'react';

import { IconButton } from './IconButton';

export interface PaginationProps {
  /** The current page. The first one is 1. */
  page: number;
  pageCount: number;
  onChange: (page: number) => void;
}

export function Pagination({ page, pageCount, onChange }: PaginationProps) {
  const lastPage = Math.max(1, pageCount);
  // If the current page no longer exists, for example after a deletion, go to the last page.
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
