/** The sounds are part of the program, so the kitchen also hears new orders while the internet is down. */
export const KITCHEN_ALERT_SOUND_URL = 'assets/sounds/new_order.wav';
export const CANCELLATION_SOUND_URL = 'assets/sounds/alert.wav';

const clips = new Map<string, HTMLAudioElement>();

/** Plays a sound. Does nothing while the same sound is still playing. */
export function play(url: string): void {
  const clip = clips.get(url) ?? new Audio(url);
  clips.set(url, clip);
  clip.play().catch((error: unknown) => console.warn(`Som ${url} não tocou:`, error));
}
