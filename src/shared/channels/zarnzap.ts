import type { Outcome } from '../types/outcome';

export type WhatsAppStatus = 'DISCONNECTED' | 'CONNECTING' | 'QR_READY' | 'CONNECTED';

/** The tokens say nothing: whoever may ask is known by their session. */
export interface ZarnZapChannels {
  'zarnzap:getToken': () => Outcome<{ token: string }>;
  /** Asking while it is disconnected also makes it try again. */
  'zarnzap:getSessionStatus': (token?: string) => Outcome<{ status: WhatsAppStatus }>;
  /** The picture of the code to scan, as a data URL; absent while none waits. */
  'zarnzap:getQrCode': (token?: string) => Outcome<{ qrcode?: string }>;
  'zarnzap:saveTokenAndConfig': (token: string) => Outcome;
  /** Starts to connect. The code and the connection show in the status. */
  'zarnzap:downloadAndOpen': () => Outcome;
}

export interface ZarnZapEvents {}
