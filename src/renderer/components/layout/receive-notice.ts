import { useConversationStore } from '@renderer/stores/conversation-store';
import { useIfoodStore } from '@renderer/stores/ifood-store';
import { useNotificationStore } from '@renderer/stores/notification-store';
import { toast } from '@renderer/ui';
import type { Notice, NotificationKind } from '@shared/channels/notifications';
import type { NotificationsConfig } from '@shared/schemas/notifications';

import { describeNotice, describeOrders, toastOf } from './notices';
import { playSound } from './sounds';

/** The notices of one kind that came while the first of them was still on show: together they are one. */
interface Burst {
  count: number;
  /** Of new orders: the first one's number, and what stands for all of them under the bell. */
  entry?: { firstOrder: number | string; id: string };
}

const bursts = new Map<NotificationKind, Burst>();

/** Lets a notice be heard and seen as the user wants, and kept under the bell. */
export function receiveNotice(notice: Notice, preferences: NotificationsConfig, open: (path: string) => void): void {
  const { type, sound } = notice;
  if (type === 'new_order' && !preferences.events.newOrder) return;
  if (type === 'new_message' && !preferences.events.newMessage) return;

  if (sound && preferences.sounds) playOnce(sound, (preferences.volume ?? 80) / 100);
  if (!isBeingRead(notice)) {
    const burst = bursts.get(type) ?? { count: 0 };
    burst.count++;
    keep(notice, burst);
    popUp(notice, burst, open);
  }

  if (type === 'new_message') void useConversationStore.getState().fetchConversations();
  if (type === 'dispute') void useIfoodStore.getState().countPendingDisputes();
}

/** Whoever has the conversation on the screen sees the message itself. */
const isBeingRead = ({ type, data }: Notice): boolean =>
  type === 'new_message' &&
  location.hash.startsWith('#/conversations') &&
  document.visibilityState === 'visible' &&
  data.conversation.id === useConversationStore.getState().selectedConversationId;

function keep(notice: Notice, burst: Burst): void {
  const { type, data } = notice;
  // What the attendant answers is nobody's task.
  if (type === 'new_message' && data.conversation.isAttended) return;
  const { addNotification } = useNotificationStore.getState();
  if (type !== 'new_order') {
    addNotification({ type, ...describeNotice(notice), data });
    return;
  }
  const { firstOrder, id: replacedId } = burst.entry ?? { firstOrder: data.id };
  const text = burst.count === 1 ? describeNotice(notice) : describeOrders(burst.count, firstOrder, data.id);
  burst.entry = { firstOrder, id: addNotification({ type, ...text, data }, replacedId) };
}

function popUp(notice: Notice, burst: Burst, open: (path: string) => void): void {
  const popup = toastOf(notice, burst.count);
  if (!popup) return;
  const { kind, title, action, path, ...options } = popup;
  bursts.set(notice.type, burst);
  toast[kind](title, {
    ...options,
    id: notice.type,
    onGone: () => bursts.delete(notice.type),
    action: { label: action, onClick: () => open(path) },
  });
}

const HEARD_MS = 1500;
const playing = new Set<string>();

/** Of forty orders at once, one is heard: forty sounds over each other are noise. */
function playOnce(sound: string, volume: number): void {
  if (playing.has(sound)) return;
  playing.add(sound);
  setTimeout(() => playing.delete(sound), HEARD_MS);
  void playSound(sound, volume);
}
