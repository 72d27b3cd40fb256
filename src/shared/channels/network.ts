import type { Outcome } from '../types/outcome';

/** What the staff types or scans to reach the hub from another device. */
export interface ServerUrls {
  /** The waiters' app. */
  comanda: string;
  /** The kitchen display. */
  kitchen: string;
  /** The remote counter. */
  pdvremoto: string;
  /** Always empty: the server speaks plain HTTP. */
  rootCa: string;
}

export interface NetworkChannels {
  'network:getStatus': () => { ip: string; port: number; running: boolean; urls: ServerUrls; cert: null };
  'network:start': (port?: number) => Outcome;
  'network:stop': () => Outcome;
  /** Answers a picture as a data URL. */
  'network:generateQrCode': (content: { url: string }) => string;
  'network:getLocalIp': () => string;
}

export interface NetworkEvents {}
