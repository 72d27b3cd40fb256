/*
 * Draws stock movements as a vertical timeline, or a short message if there are none. The list
 * keeps the order in which the caller passes it, and each entry takes its label, icon and colour
 * from `MOVEMENT_EVENTS` by the movement's type.
 */
import { cn, formatShortDate, formatTime } from '@renderer/lib';
import { TINTS } from '@renderer/ui';
import type { ListedMovement } from '@shared/channels/stock';
import { Clock } from 'lucide-react';

import { MOVEMENT_EVENTS } from '../labels';
import { SignedQuantity } from './SignedQuantity';

export function MovementTimeline({ movements }: { movements: ListedMovement[] }) {
  if (movements.length === 0) {
    return <p className="text-muted py-8 text-center">Nenhuma atividade recente registrada no estoque.</p>;
  }
  // The connecting line sits 1.25rem from the left, half the width of the 2.5rem icon circles, so
  // it runs through their centres. Change `left-5` and `size-10` together. The entries are
  // positioned too and come later, so they are painted over the line.
  return (
    <ol className="before:bg-line relative before:absolute before:inset-y-5 before:left-5 before:w-px">
      {movements.map((movement) => (
        <Event key={movement.id} {...movement} />
      ))}
    </ol>
  );
}

/**
 * Within this module the name hides the browser's global `Event` type.
 */
function Event({ type, productName, productUnit, quantity, reason, createdBy, createdAt }: ListedMovement) {
  // Each movement type needs an entry in `MOVEMENT_EVENTS`, or this destructuring throws. `icon`
  // is renamed because JSX treats a lowercase tag as an HTML element.
  const { label, icon: Icon, tone } = MOVEMENT_EVENTS[type];
  return (
    <li className="relative flex gap-3 py-2">
      <span className={cn('tinted flex size-10 shrink-0 items-center justify-center rounded-full border', TINTS[tone])}>
        <Icon aria-hidden className="size-5" />
      </span>
      <div className="min-w-0 flex-1">
        <p className="flex items-baseline justify-between gap-3">
          <strong className="truncate">{productName}</strong>
          <SignedQuantity quantity={quantity} unit={productUnit} />
        </p>
        <p className="text-muted flex items-baseline justify-between gap-3 text-sm">
          <span className="min-w-0 truncate">
            {label} · Por: {createdBy}
            {reason && ` · Motivo: ${reason}`}
          </span>
          <span className="flex shrink-0 items-center gap-1">
            <Clock aria-hidden className="size-3.5" />
            {formatShortDate(createdAt)}, {formatTime(createdAt)}
          </span>
        </p>
      </div>
    </li>
  );
}
