import type { NetworkInterfaceInfo } from 'node:os';

import { expect, test } from 'vitest';

import { NetworkService } from './network.service';

const address = (text: string, family = 'IPv4', internal = false) =>
  ({ address: text, family, internal }) as NetworkInterfaceInfo;

const LOOPBACK = { lo: [address('127.0.0.1', 'IPv4', true)] };

test.each([
  ['the wireless network', { Ethernet: [address('10.0.0.1')], 'Wi-Fi': [address('10.0.0.2')] }, '10.0.0.2'],
  ['a known name before others', { tun0: [address('10.0.0.1')], 'Ethernet 2': [address('10.0.0.2')] }, '10.0.0.2'],
  [
    'no network of virtual machines',
    { 'vEthernet (WSL)': [address('172.16.0.1')], Ethernet: [address('10.0.0.2')] },
    '10.0.0.2',
  ],
  ['an address of the network', { eth0: [address('fe80::1', 'IPv6'), address('10.0.0.2')] }, '10.0.0.2'],
  ['none that the computer gave itself', { 'Wi-Fi': [address('169.254.1.1')] }, '127.0.0.1'],
  ['itself without a network', {}, '127.0.0.1'],
])('other devices are sent to %s', (_what, interfaces, chosen) => {
  const network = new NetworkService(() => ({ ...LOOPBACK, ...interfaces }));
  expect(network.getLocalIp()).toBe(chosen);
  expect(network.getServerUrls(3003).kitchen).toBe(`http://${chosen}:3003/pdvremoto/#/kitchen`);
});
