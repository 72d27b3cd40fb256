import { useConversationStore } from '@renderer/stores/conversation-store';
import { useIfoodStore } from '@renderer/stores/ifood-store';
import { useNotificationStore } from '@renderer/stores/notification-store';
import { toast } from '@renderer/ui';
import type { Notice, NotificationKind } from '@shared/channels/notifications';
import type { NotificationsConfig } from '@shared/schemas/notifications';

import { describeNotice, describeOrders, toastOf } from './notices';
import { playSound } from './sounds';

/** Notifications of one kind that share one toast, because each of them arrived while the toast was still visible. */
interface Burst {
  count: number;
  listEntry?: { firstOrder: number | string; id: string };
}

const bursts = new Map<NotificationKind, Burst>();

/**
 * Plays a notification's sound, shows its toast and adds it to the list under the bell, as the user's settings allow.
 */
export function receiveNotice(notice: Notice, preferences: NotificationsConfig, open: (path: string) => void): void {
  const { type, sound } = notice;
  if (type === 'new_order' && !preferences.events.newOrder) return;
  if (type === 'new_message' && !preferences.events.newMessage) return;

  if (sound && preferences.sounds) playOnce(sound, (preferences.volume ?? 80) / 100);
  if (!isBeingRead(notice)) {
    const burst = bursts.get(type) ?? { count: 0 };
    burst.count++;
    addToList(notice, burst);
    showToast(notice, burst, open);
  }

  if (type === 'new_message') void useConversationStore.getState().fetchConversations();
  if (type === 'dispute') void useIfoodStore.getState().countPendingDisputes();
}

/** True for a message in the conversation that is open on the screen: the user sees it without a notification. */
const isBeingRead = ({ type, data }: Notice): boolean =>
  type === 'new_message' &&
  location.hash.startsWith('#/conversations') &&
  document.visibilityState === 'visible' &&
  data.conversation.id === useConversationStore.getState().selectedConversationId;

function addToList(notice: Notice, burst: Burst): void {
  const { type, data } = notice;
  // Messages that the AI attendant answers aren't listed, because staff needn't do anything about them.
  if (type === 'new_message' && data.conversation.isAttended) return;
  const { addNotification } = useNotificationStore.getState();
  if (type !== 'new_order') {
    addNotification({ type, ...describeNotice(notice), data });
    return;
  }
  const { firstOrder, id: replacedId } = burst.listEntry ?? { firstOrder: data.id };
  const text = burst.count === 1 ? describeNotice(notice) : describeOrders(burst.count, firstOrder, data.id);
  burst.listEntry = { firstOrder, id: addNotification({ type, ...text, data }, replacedId) };
}

function showToast(notice: Notice, burst: Burst, open: (path: string) => void): void {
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

const REPEAT_AFTER_MS = 1500;
const playing = new Set<string>();

/** Plays a sound, unless the same one started a moment ago: forty orders at once must not play forty sounds. */
function playOnce(sound: string, volume: number): void {
  if (playing.has(sound)) return;
  playing.add(sound);
  setTimeout(() => playing.delete(sound), REPEAT_AFTER_MS);
  void playSound(sound, volume);
}
