import { onAnnounce } from '@main/events';
import type { EventName, Events } from '@shared/channels';

/** Records all events that are sent to screens from now on. Returns the list to which they are added. */
export function recordAnnouncements(): { event: EventName; payload: Events[EventName] }[] {
  const announced: { event: EventName; payload: Events[EventName] }[] = [];
  onAnnounce((event, payload) => announced.push({ event, payload }));
  return announced;
}
