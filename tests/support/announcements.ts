import { onAnnounce } from '@main/events';
import type { EventName, Events } from '@shared/channels';

/** What the screens were told since this was called, in order. */
export function recordAnnouncements(): { event: EventName; payload: Events[EventName] }[] {
  const announced: { event: EventName; payload: Events[EventName] }[] = [];
  onAnnounce((event, payload) => announced.push({ event, payload }));
  return announced;
}
