import { networkInterfaces } from 'node:os';

import type { ServerUrls } from '@shared/channels/network';

const PREFERRED_INTERFACES = ['wi-fi', 'wlan', 'en0', 'eth0', 'ethernet', 'wlp'];

/** Finds the address under which other devices in the restaurant reach this computer. */
export class NetworkService {
  private readonly interfaces: typeof networkInterfaces;

  constructor(interfaces = networkInterfaces) {
    this.interfaces = interfaces;
  }

  getLocalIp(): string {
    const byPreference = Object.entries(this.interfaces()).toSorted(([a], [b]) => rank(a) - rank(b));
    const addresses = byPreference.flatMap(([, listed]) => outsideAddresses(listed));
    // 169.254.x.x means that the computer got no address from the router: other devices can't reach it there.
    return addresses.find((address) => !address.startsWith('169.254.')) ?? '127.0.0.1';
  }

  getFirstAddress(): string {
    return Object.values(this.interfaces()).flatMap(outsideAddresses)[0] ?? 'localhost';
  }

  async drawQrCode(url: string): Promise<string> {
    const { toDataURL } = await import('qrcode');
    return toDataURL(url, { width: 300, margin: 2, color: { dark: '#000000', light: '#ffffff' } });
  }

  getServerUrls(port: number): ServerUrls {
    const ip = this.getLocalIp();
    const served = `http://${ip}:${port}`;
    return {
      comanda: `${served}/comanda`,
      kitchen: `${served}/pdvremoto/#/kitchen`,
      pdvremoto: `${served}/pdvremoto`,
      rootCa: '',
    };
  }
}

function rank(interfaceName: string): number {
  const name = interfaceName.toLowerCase();
  // "vEthernet" contains "ethernet", but is Windows' internal network for virtual machines: phones can't reach it.
  const position = name.startsWith('vethernet') ? -1 : PREFERRED_INTERFACES.findIndex((word) => name.includes(word));
  return position === -1 ? PREFERRED_INTERFACES.length : position;
}

const outsideAddresses = (listed: ReturnType<typeof networkInterfaces>[string]): string[] =>
  (listed ?? []).filter(({ family, internal }) => family === 'IPv4' && !internal).map(({ address }) => address);

export const networkService = new NetworkService();
