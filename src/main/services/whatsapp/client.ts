import type { MessageType } from '@shared/types/values';

/** The code of a refusal that may pass by itself: WhatsApp is out of reach, or went away meanwhile. */
export const NOT_CONNECTED = 'whatsapp_not_connected';

/** What a customer has sent, in whatever form WhatsApp wraps it. */
export interface IncomingMessage {
  /**
   * Chosen by the sender: unique among their own messages at best. A correction's begins with that of the message that it
   * corrects, and a slash.
   */
  id: string;
  /** Where answers go: "5511987654321@s.whatsapp.net", or a code ending in "@lid" that hides the number. */
  address: string;
  /** What the sender calls themselves. */
  name?: string;
  type: MessageType;
  /** A text, or what stands under a picture. */
  text: string;
  /** The id of an earlier message that its sender has deleted for everyone by this one, which says nothing. */
  deletes?: string;
  file?: { mimetype: string; name?: string; load: () => Promise<Uint8Array> };
  /**
   * What this computer's clock showed when it was written, in milliseconds since 1970. What was written while the hub
   * was away comes later.
   */
  writtenAt: number;
}

export interface OutgoingFile {
  path: string;
  mimetype: string;
  name: string;
  caption: string;
}

export interface OutgoingMessage {
  /** Sent again under the same id, it reaches the customer once. */
  id: string;
  content: string | OutgoingFile;
}

/**
 * `lost` may come back by itself; after `logged-out` the stored login is worthless; `unpaired` is a code that nobody
 * has scanned in time.
 */
export type CloseReason = 'lost' | 'logged-out' | 'unpaired';

export interface ClientListener {
  /** The text of the code to be scanned with the phone. */
  onCode(code: string): void;
  onOpen(): void;
  /** Nothing comes after it. */
  onClose(reason: CloseReason): void;
  onMessage(message: IncomingMessage): void;
}

/** One connection to WhatsApp, from its opening until it closes. */
export interface WhatsAppClient {
  /** Ends once WhatsApp has the message; fails when it may not have it. */
  send(address: string, message: OutgoingMessage): Promise<void>;
  /** The address that belongs to a phone number in its international form; null when it has no WhatsApp. */
  findAddress(phone: string): Promise<string | null>;
  /** Takes this computer off the phone's list of linked devices. */
  logOut(): Promise<void>;
  close(): void;
}
