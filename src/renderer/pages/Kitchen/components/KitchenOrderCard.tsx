/*
 * Draws one order as a card for the kitchen, with its dishes, its notes and one large button for
 * the next step. The parent supplies the order, its urgency and the waiting text; the card only
 * turns them into colors and labels and hands the order to `onAdvance` on a click. Because a
 * kitchen's board is rendered often, the card is memoized with its own comparison. `Line` shows a
 * single dish, including what was returned of it.
 */
import { formatSchedule } from '@renderer/components/Orders/order-labels';
import { cn, formatQuantity } from '@renderer/lib';
import { Badge, Button } from '@renderer/ui';
import type { OrderLine } from '@shared/channels/orders';
import type { OrderSource } from '@shared/types/values';
import { platformNumber, withoutPlatformNumber } from '@shared/utils/ifood-order';
import { StickyNote } from 'lucide-react';
import { memo } from 'react';

import { cardId, type KitchenOrder, orderNumber, type Urgency, type Wait } from '../cards';

/**
 * Kept apart from the table because it has two uses: the entry for manual orders and the fallback
 * for an unknown source.
 */
const MANUAL = { label: 'Manual', tint: 'tint-source-counter' };
/**
 * `Record<OrderSource, …>` makes the compiler demand an entry for each source, so a new source
 * can't be forgotten here.
 */
const SOURCES: Record<OrderSource, typeof MANUAL> = {
  cardapio: { label: '🟢 Cardápio', tint: 'tint-success' },
  ifood: { label: 'iFood', tint: 'tint-source-ifood' },
  whatsapp: { label: 'WhatsApp', tint: 'tint-source-whatsapp' },
  counter: { label: 'Balcão', tint: 'tint-source-counter' },
  '99food': { label: '99Food', tint: 'tint-source-99food' },
  manual: MANUAL,
};

const URGENCY_TINTS: Record<Urgency, string> = {
  fresh: 'tint-success',
  waiting: 'tint-warning',
  late: 'tint-danger',
};

/**
 * CSS classes for notes and extras. A text of more than about twenty lines scrolls, so that the orders below stay in
 * view.
 */
const LONG_TEXT = 'max-h-140 overflow-y-auto text-xl wrap-anywhere';

/**
 * A sticky button can't leave the content box of its parent. The padding of 6rem starts that box
 * lower, and the equal negative margin pulls the list back up over the padding. So the button
 * can't slide up over the first 6rem of the list, and no gap appears. Both numbers must change
 * together.
 */
const BUTTON_STAYS_BELOW_FIRST_DISH = 'pt-24 [&>ul]:-mt-24';

interface KitchenOrderCardProps extends Wait {
  order: KitchenOrder;
  /**
   * Receives the whole order. The parent should pass the same function on each render, because a
   * new one makes every card render again.
   */
  onAdvance: (order: KitchenOrder) => Promise<void>;
}

/**
 * True if the card needn't be rendered again. Orders are compared by content, because each reload creates new objects.
 */
const isSameCard = (last: KitchenOrderCardProps, next: KitchenOrderCardProps): boolean =>
  last.waitingTime === next.waitingTime &&
  last.urgency === next.urgency &&
  last.onAdvance === next.onAdvance &&
  (last.order === next.order || JSON.stringify(last.order) === JSON.stringify(next.order));

/**
 * `waitingTime` is a finished text, so a card isn't rendered each time the clock ticks, but only
 * when the text, the urgency, the callback or the order's content changes. A new prop must be
 * added to `isSameCard` too, or its changes won't show.
 */
export const KitchenOrderCard = memo(function KitchenOrderCard({
  order,
  urgency,
  waitingTime,
  onAdvance,
}: KitchenOrderCardProps) {
  // The fallback matters at runtime, if an order carries a source that the types don't know. The
  // badge shows the marketplace's order number if the notes contain one, and this label otherwise;
  // the tint follows the source in both cases.
  const { label, tint } = SOURCES[order.source] ?? MANUAL;
  // Removes the marketplace's order number from the notes. Otherwise every marketplace order would show notes, and
  // cooks would get used to ignoring them.
  const notes = withoutPlatformNumber(order.notes);
  // Only a confirmed order offers to start the preparation. With any other status, the button
  // marks the order as ready.
  const isFirstStep = order.status === 'confirmed';
  // `overflow-clip` cuts off the corners without creating a scroll container; with
  // `overflow-hidden` the button would no longer stick to the edge of the board.
  // `content-visibility` lets the browser skip cards outside the view, and the intrinsic size of
  // 24rem stands in for their height until they have been rendered once. A cancelled order gets a
  // notice in place of the button, so it can't be advanced. The pulsing frame covers the whole
  // card and needs `pointer-events-none`, or it would catch the clicks meant for the button.
  return (
    <article
      id={cardId(order)}
      aria-label={`Pedido ${orderNumber(order.id)}`}
      className="border-line bg-surface relative flex flex-col overflow-clip rounded-xl border-2 [contain-intrinsic-size:auto_24rem] [content-visibility:auto]"
    >
      <header className={cn('tinted flex flex-col gap-1 border-b-2 px-4 py-3', URGENCY_TINTS[urgency])}>
        <div className="flex items-center gap-3">
          <h2 className="text-3xl font-extrabold">{orderNumber(order.id)}</h2>
          <span className="flex-1 text-right text-lg leading-tight font-bold text-balance">{waitingTime}</span>
        </div>
        <p className="text-ink flex items-center gap-2 text-2xl font-bold">
          {order.orderType === 'table' ? `MESA ${order.tableNumber ?? ''}` : order.orderType.toUpperCase()}
          {notes && (
            <>
              <StickyNote aria-hidden className="text-warning size-7" />
              <span className="sr-only">Tem observação</span>
            </>
          )}
          <Badge className={cn('ml-auto h-8 px-3 text-base', tint)}>{platformNumber(order.notes) ?? label}</Badge>
        </p>
        {order.orderTiming === 'SCHEDULED' && order.deliveryDateTime && (
          <p className="text-ink text-xl font-bold">AGENDADO: {formatSchedule(order.deliveryDateTime)}</p>
        )}
      </header>
      <div className={BUTTON_STAYS_BELOW_FIRST_DISH}>
        {/* A very long order scrolls inside its card. Otherwise, the next row of cards would be too far down. */}
        <ul className="divide-line max-h-800 divide-y overflow-y-auto px-4">
          {order.items.map((line) => (
            <Line key={line.id} line={line} />
          ))}
        </ul>
        {notes && (
          <section className="tint-warning tinted mx-4 mb-4 rounded-lg border p-3">
            <h3 className="text-base font-semibold">Observação do Pedido</h3>
            <p className={cn('text-ink font-bold whitespace-pre-line', LONG_TEXT)}>{notes}</p>
          </section>
        )}
        {order.isCancelled ? (
          <p className="bg-danger text-on-brand p-5 text-center text-2xl font-extrabold">PEDIDO CANCELADO</p>
        ) : (
          <Button
            variant={isFirstStep ? 'primary' : 'success'}
            fullWidth
            className={cn(
              'sticky -bottom-4 h-20 rounded-none px-2 text-2xl leading-tight font-extrabold text-balance whitespace-normal max-sm:text-xl',
              isFirstStep && 'bg-info hover:bg-info',
            )}
            onClick={() => onAdvance(order)}
          >
            {isFirstStep ? 'INICIAR PREPARO' : 'MARCAR COMO PRONTO'}
          </Button>
        )}
      </div>
      {order.isCancelled && (
        <p
          aria-hidden
          className="border-danger bg-canvas/85 text-danger absolute top-1/2 left-1/2 -translate-1/2 -rotate-12 rounded-lg border-4 px-5 py-2 text-4xl font-black"
        >
          CANCELADO
        </p>
      )}
      {(order.isCancelled || urgency === 'late') && (
        <span
          className={cn(
            'border-danger pointer-events-none absolute inset-0 animate-pulse rounded-lg',
            order.isCancelled ? 'border-6' : 'border-3',
          )}
        />
      )}
    </article>
  );
}, isSameCard);

/**
 * Shows one dish with its quantity, extras and notes. If 1 of 3 was returned, it shows "2x" and a
 * badge "1 Devolvido", so the large number is what remains to be made.
 */
function Line({ line }: { line: OrderLine }) {
  const { quantity, cancelledQuantity } = line;
  // If everything was returned, the original quantity is shown in red with the name struck
  // through: 2 of 2 gives "2x", because "0x" wouldn't tell the cooks how many to stop making.
  const isReturned = cancelledQuantity >= quantity;
  return (
    <li className="flex gap-3 py-3">
      <span className={cn('text-info text-3xl font-extrabold', isReturned && 'text-danger')}>
        {formatQuantity(isReturned ? quantity : quantity - cancelledQuantity)}x
      </span>
      <div className="min-w-0 flex-1">
        <p className="text-2xl font-bold wrap-anywhere">
          <span className={cn(isReturned && 'text-danger line-through')}>{line.productName}</span>
          {cancelledQuantity > 0 && (
            <Badge tone="danger" solid className="ml-2 h-8 px-3 align-middle text-base">
              {isReturned ? 'Devolvido' : `${formatQuantity(cancelledQuantity)} Devolvido`}
            </Badge>
          )}
        </p>
        {line.extras.map((extra) => (
          <p key={extra.id} className={cn('text-muted', LONG_TEXT)}>
            {extra.extraName} (x{extra.quantity})
          </p>
        ))}
        {line.notes && <p className={cn('text-warning font-bold', LONG_TEXT)}>Obs: {line.notes}</p>}
      </div>
    </li>
  );
}
