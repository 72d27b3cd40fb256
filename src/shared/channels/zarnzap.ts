import type { Outcome } from '../types/outcome';

export type WhatsAppStatus = 'DISCONNECTED' | 'CONNECTING' | 'QR_READY' | 'CONNECTED';

/** Requests about the restaurant's WhatsApp. Their `token` is never checked: access depends on the user's session. */
export interface ZarnZapChannels {
  'zarnzap:start': () => Outcome;
  /** Disconnects this computer from the restaurant's WhatsApp. To connect again, staff must scan a new code. */
  'zarnzap:stop': () => Outcome;
  /** `running` is true if the WhatsApp service is switched on, even if it isn't connected at the moment. */
  'zarnzap:status': () => { running: boolean };
  'zarnzap:send': (message: { phone: string; content: string; type?: string }) => Outcome;
  /** `success` is true if WhatsApp is connected. */
  'zarnzap:test': (access?: { port?: number; token?: string }) => { success: boolean; status: WhatsAppStatus };
  'zarnzap:getToken': () => Outcome<{ token: string }>;
  /**
   * Returns the status of the WhatsApp connection, and tries to reconnect if it is lost. `unlinkedAt` is when the phone
   * unlinked this computer.
   */
  'zarnzap:getSessionStatus': (token?: string) => Outcome<{ status: WhatsAppStatus; unlinkedAt: string | null }>;
  /**
   * Returns the QR code that the restaurant's phone must scan, as a data URL. It is missing if there is nothing to
   * scan.
   */
  'zarnzap:getQrCode': (token?: string) => Outcome<{ qrcode?: string }>;
  'zarnzap:saveTokenAndConfig': (token: string) => Outcome;
  /** Connects this computer to WhatsApp. */
  'zarnzap:downloadAndOpen': () => Outcome;
}

export interface ZarnZapEvents {
  /** WhatsApp is connected, for the first time or again. */
  'zarnzap:connected': undefined;
}
