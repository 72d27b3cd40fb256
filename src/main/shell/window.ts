import type { EventName, Events } from '@shared/channels';

export interface ChosenFile {
  name: string;
  bytes: Buffer;
}

/**
 * The window that sent a request. The request's handler uses it to send events to this window or open a file dialog.
 */
export interface CallingWindow {
  send<E extends EventName>(event: E, payload: Events[E]): void;
  /** Opens the system's file dialog in the window. Null if the user chose nothing. */
  chooseFile(options: { accept: string[] }): Promise<ChosenFile | null>;
  chooseFiles(options: { accept: string[] }): Promise<ChosenFile[]>;
}
