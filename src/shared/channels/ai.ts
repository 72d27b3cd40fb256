import type { Outcome } from '../types/outcome';

/** What the screens set for the whole hub, by its settings key: "global_auto_print", "ai_bot_name"... */
export type Configuration = Record<`${'ai' | 'zarnzap' | 'global'}_${string}`, unknown>;

export interface AiChannels {
  'ai:getConfig': () => Configuration;
  /** Keys that aren't given stay as they are. */
  'ai:updateConfig': (changes: Configuration) => Outcome;
}

export interface AiEvents {
  /** One for each key that was written. */
  'settings:updated': { key: keyof Configuration; value: unknown };
}
