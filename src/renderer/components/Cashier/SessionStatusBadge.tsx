import { Badge } from '@renderer/ui';
import type { CashSession } from '@shared/types/records';

interface SessionStatusBadgeProps {
  status: CashSession['status'];
  /** A manager has checked what was counted. */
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
