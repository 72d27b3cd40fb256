import type { Outcome } from '../types/outcome';

export type WhatsAppStatus = 'DISCONNECTED' | 'CONNECTING' | 'QR_READY' | 'CONNECTED';

/** The tokens say nothing: whoever may ask is known by their session. */
export interface ZarnZapChannels {
  'zarnzap:start': () => Outcome;
  /** Logs this computer out at WhatsApp: the next connection needs a new code. */
  'zarnzap:stop': () => Outcome;
  /** Whether the service is switched on, connected or not. */
  'zarnzap:status': () => { running: boolean };
  'zarnzap:send': (message: { phone: string; content: string; type?: string }) => Outcome;
  /** Success is a connection. */
  'zarnzap:test': (access?: { port?: number; token?: string }) => { success: boolean; status: WhatsAppStatus };
  'zarnzap:getToken': () => Outcome<{ token: string }>;
  /**
   * Asking while it is disconnected also makes it try again. `unlinkedAt` is there while WhatsApp has ended the pairing
   * and nobody here has seen to it.
   */
  'zarnzap:getSessionStatus': (token?: string) => Outcome<{ status: WhatsAppStatus; unlinkedAt: string | null }>;
  /** The picture of the code to scan, as a data URL; absent while none waits. */
  'zarnzap:getQrCode': (token?: string) => Outcome<{ qrcode?: string }>;
  'zarnzap:saveTokenAndConfig': (token: string) => Outcome;
  /** Starts to connect. The code and the connection show in the status. */
  'zarnzap:downloadAndOpen': () => Outcome;
}

export interface ZarnZapEvents {
  /** Paired, or back after an outage. */
  'zarnzap:connected': undefined;
}
