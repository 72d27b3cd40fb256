import type { EventName, Events } from '@shared/channels';

export interface ChosenFile {
  name: string;
  bytes: Buffer;
}

/** A page that holds the bridge object: what a handler knows of the window that called it. */
export interface CallingWindow {
  /** Sends an event to this window alone. */
  send<E extends EventName>(event: E, payload: Events[E]): void;
  /** Opens the system's file dialog in the window; null when nothing was chosen. */
  chooseFile(options: { accept: string[] }): Promise<ChosenFile | null>;
  /** The same for several at once. */
  chooseFiles(options: { accept: string[] }): Promise<ChosenFile[]>;
}
