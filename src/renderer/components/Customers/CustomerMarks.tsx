import type { Customer } from '@shared/types/records';
import { Ban, Star } from 'lucide-react';

export function CustomerMarks({ vip, blocked }: Pick<Customer, 'vip' | 'blocked'>) {
  return (
    <span className="flex gap-1.5">
      {vip && (
        <span title="VIP">
          <Star aria-hidden className="fill-amber text-warning size-5" />
          <span className="sr-only">VIP</span>
        </span>
      )}
      {blocked && (
        <span title="Bloqueado">
          <Ban aria-hidden className="text-danger size-5" />
          <span className="sr-only">Bloqueado</span>
        </span>
      )}
    </span>
  );
}
