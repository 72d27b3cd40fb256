import { cn, formatCurrency, formatTime, parseDbDate } from '@renderer/lib';
import type { CashMovement } from '@shared/types/records';
import { changesDrawer } from '@shared/utils/payment-methods';
import { ArrowDownLeft, ArrowUpRight, Lock, LockOpen, type LucideIcon, ShieldCheck, Undo2 } from 'lucide-react';

interface Look {
  title: string;
  icon: LucideIcon;
  tint: string;
}

const LOOKS: Record<CashMovement['type'], Look> = {
  opening: { title: 'Abertura de Caixa', icon: LockOpen, tint: 'tint-muted' },
  cashin: { title: 'Suprimento', icon: ArrowDownLeft, tint: 'tint-success' },
  cashout: { title: 'Sangria', icon: ArrowUpRight, tint: 'tint-danger' },
  closing: { title: 'Fechamento pelo Operador', icon: Lock, tint: 'tint-success' },
  reconcile: { title: 'Conferência Gerencial', icon: ShieldCheck, tint: 'tint-info' },
};

/** The title and icon of a refund for which no cash was taken from the drawer: by card, by Pix or by a marketplace. */
const REFUND: Look = { title: 'Reembolso em cartão, Pix ou app', icon: Undo2, tint: 'tint-muted' };

const shortDay = new Intl.DateTimeFormat('pt-BR', { day: '2-digit', month: 'short' });

export const Movements = ({ movements }: { movements: CashMovement[] }) => (
  <ul className="divide-line border-line divide-y rounded-lg border">
    {movements.map((movement) => (
      <Movement key={movement.id} movement={movement} />
    ))}
  </ul>
);

function Movement({ movement }: { movement: CashMovement }) {
  const { type, amount, description, createdAt, createdBy } = movement;
  const { title, icon: Icon, tint } = type === 'cashout' && !changesDrawer(movement) ? REFUND : LOOKS[type];
  const money = formatCurrency(amount);
  const date = parseDbDate(createdAt);
  return (
    <li className={cn('flex items-center gap-3 px-4 py-3', tint, type === 'reconcile' && 'bg-info/8')}>
      <span className="tinted flex size-10 shrink-0 items-center justify-center rounded-md border">
        <Icon aria-hidden className="size-5" />
      </span>
      <div className="min-w-0 flex-1">
        <p className="font-semibold">{type === 'opening' ? `${title} (Saldo Inicial: ${money})` : title}</p>
        {type !== 'opening' && description && (
          <p className="text-muted truncate text-sm" title={description}>
            {description}
          </p>
        )}
        <p className="text-muted text-sm">
          {formatTime(createdAt)} • {date && shortDay.format(date)}
          {createdBy && ` • ${createdBy}`}
        </p>
      </div>
      <strong className={cn(type === 'cashout' && 'text-danger', type === 'reconcile' && 'text-info')}>
        {type === 'cashout' && '-'}
        {money}
      </strong>
    </li>
  );
}
