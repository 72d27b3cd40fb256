import { onAnnounce } from '@main/events';
import type { EventName, Events } from '@shared/channels';

/** Returns a list to which every event is added that screens receive from now on. */
export function recordAnnouncements(): { event: EventName; payload: Events[EventName] }[] {
  const announced: { event: EventName; payload: Events[EventName] }[] = [];
  onAnnounce((event, payload) => announced.push({ event, payload }));
  return announced;
}
