import type { Outcome } from '../types/outcome';

/** The URLs that staff open in the browser of other devices in the restaurant. */
export interface ServerUrls {
  /** For the waiters' phones. */
  comanda: string;
  kitchen: string;
  /** Opens the point of sale on another computer. */
  pdvremoto: string;
  /** Always empty, because the server uses HTTP and has no certificate. */
  rootCa: string;
}

export interface NetworkChannels {
  'network:getStatus': () => { ip: string; port: number; running: boolean; urls: ServerUrls; cert: null };
  'network:start': (port?: number) => Outcome;
  'network:stop': () => Outcome;
  /** Returns a picture of the QR code as a data URL. */
  'network:generateQrCode': (content: { url: string }) => string;
  'network:getLocalIp': () => string;
}

export interface NetworkEvents {}
