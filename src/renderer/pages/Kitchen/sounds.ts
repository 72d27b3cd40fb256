/** Played from the program's own files: the kitchen hears an order without the internet too. */
export const KITCHEN_ALERT_SOUND_URL = 'assets/sounds/new_order.wav';
export const CANCELLATION_SOUND_URL = 'assets/sounds/alert.wav';

export function play(url: string): void {
  new Audio(url).play().catch((error: unknown) => console.warn(`Som ${url} não tocou:`, error));
}
