import type { SettingInput, SettingsNamed } from '../settings';
import type { Outcome } from '../types/outcome';
import type { NewOrderLine } from './orders';

/** What the screens set for the whole hub, by its settings key. */
export type Configuration = SettingsNamed<'ai' | 'zarnzap' | 'global'>;
/** Keys that aren't given stay as they are. */
export type ConfigurationChanges = { [Key in keyof Configuration]?: SettingInput<Key> };

/** What the attendant has understood of a conversation so far. */
export interface AiSession {
  cart: NewOrderLine[];
  state: Record<string, unknown>;
}

export interface AiChannels {
  'ai:getConfig': () => Configuration;
  'ai:updateConfig': (changes: ConfigurationChanges) => Outcome;

  /** Empty when the conversation has none. */
  'ai:sessionGet': (conversationId: number) => AiSession;
  /** What isn't given stays as it is. */
  'ai:sessionUpdate': (change: { conversationId: number } & Partial<AiSession>) => Outcome;
  'ai:sessionClear': (conversationId: number) => Outcome;
}

export interface AiEvents {
  /** One for each key that was written. */
  'settings:updated': { key: keyof Configuration; value: unknown };
  'ai_session:updated': { conversationId: number };
}
