/*
 * Renders the bell, its count of unread items and the popover with the list, all from the
 * notification store. The popover reports when it opens, which resets the unread count, while the
 * button inside it empties the list.
 */
import { formatTime } from '@renderer/lib/format';
import { useNotificationStore } from '@renderer/stores/notification-store';
import { Button, IconButton, Popover } from '@renderer/ui';
import { Bell, BellOff } from 'lucide-react';

/** The bell in the header, with the list of recent notifications. Opening the list marks all of them as read. */
export function NotificationCentre() {
  const { notifications, markAllAsRead, clearAll, unreadCount } = useNotificationStore();
  // Read once per render, so that the button's label and the red count show the same number.
  const unread = unreadCount();
  // The wrapper is `relative` to anchor the red count, which lies over the bell. The count ignores
  // the pointer, so a press on it still reaches the bell, and it is hidden from screen readers
  // because the bell's label already contains the number.
  return (
    <div className="relative">
      <Popover
        title="Notificações Recentes"
        className="w-104"
        onOpenChange={(open) => open && markAllAsRead()}
        trigger={<IconButton icon={Bell} label={unread > 0 ? `Notificações (${unread} não lidas)` : 'Notificações'} />}
      >
        <Button size="sm" variant="ghost" onClick={clearAll} className="absolute! top-3 right-3">
          Limpar
        </Button>
        {notifications.length === 0 ? (
          <p className="text-muted flex flex-col items-center gap-3 py-10">
            <BellOff aria-hidden className="size-8" />
            Nenhuma notificação
          </p>
        ) : (
          <ul className="divide-line border-line -mx-4 -mb-4 max-h-100 divide-y overflow-y-auto border-t">
            {notifications.map(({ id, title, description, timestamp }) => (
              <li key={id} className="px-4 py-3">
                <p className="flex items-baseline gap-3">
                  <span className="min-w-0 flex-1 font-semibold">{title}</span>
                  <time className="text-muted text-sm">{formatTime(timestamp)}</time>
                </p>
                {description && <p className="text-muted line-clamp-3 text-sm">{description}</p>}
              </li>
            ))}
          </ul>
        )}
      </Popover>
      {unread > 0 && (
        <span
          aria-hidden
          className="bg-danger text-on-brand ring-surface pointer-events-none absolute top-0 right-0 flex h-5 min-w-5 items-center justify-center rounded-full px-1 text-xs font-bold ring-2"
        >
          {unread}
        </span>
      )}
    </div>
  );
}
