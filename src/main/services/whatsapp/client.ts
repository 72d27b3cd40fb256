import type { MessageType } from '@shared/types/values';

/** The code of errors that are worth a retry: WhatsApp can't be reached, or the connection broke during the request. */
export const NOT_CONNECTED = 'whatsapp_not_connected';

/** A message from a customer. All ways to connect to WhatsApp deliver messages in this form. */
export interface IncomingMessage {
  id: string;
  /** The address for answers: "5511987654321@s.whatsapp.net", or a code that hides the number and ends in "@lid". */
  address: string;
  /** The name that the sender has chosen at WhatsApp. */
  name?: string;
  type: MessageType;
  /** The text, or the caption of a file. */
  text: string;
  /** The id of an earlier message that the customer has now deleted for everyone. Missing for a normal message. */
  deletes?: string;
  file?: { mimetype: string; name?: string; load: () => Promise<Uint8Array> };
  /** When the message was written, in milliseconds since 1970. That may be hours ago if ZarnFood was off. */
  writtenAt: number;
}

export interface OutgoingFile {
  path: string;
  mimetype: string;
  name: string;
  caption: string;
}

export interface OutgoingMessage {
  id: string;
  content: string | OutgoingFile;
}

/**
 * Why a connection was closed:
 * - `lost`: connecting again may help.
 * - `logged-out`: the stored login no longer works.
 * - `unpaired`: nobody has scanned the QR code in time.
 */
export type CloseReason = 'lost' | 'logged-out' | 'unpaired';

export interface ClientListener {
  /** Called with the text of a QR code. Staff must scan the code with the restaurant's phone. */
  onCode(code: string): void;
  onOpen(): void;
  onClose(reason: CloseReason): void;
  onMessage(message: IncomingMessage): void;
}

/** One connection to WhatsApp. Once it is closed, a new client is needed. */
export interface WhatsAppClient {
  /** Resolves when WhatsApp's server has accepted the message. After an error, the message may still arrive. */
  send(address: string, message: OutgoingMessage): Promise<void>;
  /** The address of a phone number, which must have its country code. Null if the number has no WhatsApp. */
  findAddress(phone: string): Promise<string | null>;
  /** Removes this computer from the phone's list of linked devices. */
  logOut(): Promise<void>;
  close(): void;
}
