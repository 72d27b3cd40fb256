import { Badge } from '@renderer/ui';
import type { CashSession } from '@shared/types/records';

interface SessionStatusBadgeProps {
  status: CashSession['status'];
  /** True if a manager has confirmed the counted sums. */
  reconciled: boolean;
}

export function SessionStatusBadge({ status, reconciled }: SessionStatusBadgeProps) {
  const [label, tone] = reconciled
    ? (['Conferido', 'info'] as const)
    : status === 'open'
      ? (['Aberto', 'success'] as const)
      : (['Aguardando Conferência', 'warning'] as const);
  return (
    <Badge tone={tone} className="uppercase">
      {label}
    </Badge>
  );
}
