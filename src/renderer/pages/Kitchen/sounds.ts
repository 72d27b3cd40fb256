/** Played from the program's own files: the kitchen hears an order without the internet too. */
export const KITCHEN_ALERT_SOUND_URL = 'assets/sounds/new_order.wav';
export const CANCELLATION_SOUND_URL = 'assets/sounds/alert.wav';

const clips = new Map<string, HTMLAudioElement>();

/** One that is still to be heard isn't started over: forty orders at once sound like one. */
export function play(url: string): void {
  const clip = clips.get(url) ?? new Audio(url);
  clips.set(url, clip);
  clip.play().catch((error: unknown) => console.warn(`Som ${url} não tocou:`, error));
}
