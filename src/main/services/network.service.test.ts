/*
 * Passes invented interface lists to the constructor, so the results don't depend on the computer
 * that runs the tests. Where a row has two candidates, the wrong one comes first, so simply taking
 * the first address would fail.
 */
import type { NetworkInterfaceInfo } from 'node:os';

import { expect, test } from 'vitest';

import { NetworkService } from './network.service';

/**
 * The cast is enough because the service reads just these three fields.
 */
const address = (text: string, family = 'IPv4', internal = false) =>
  ({ address: text, family, internal }) as NetworkInterfaceInfo;

const LOOPBACK = { lo: [address('127.0.0.1', 'IPv4', true)] };

test.each([
  ['wireless before cable', { Ethernet: [address('10.0.0.1')], 'Wi-Fi': [address('10.0.0.2')] }, '10.0.0.2'],
  ['cable before unknown names', { tun0: [address('10.0.0.1')], 'Ethernet 2': [address('10.0.0.2')] }, '10.0.0.2'],
  [
    'not the network of virtual machines',
    { 'vEthernet (WSL)': [address('172.16.0.1')], Ethernet: [address('10.0.0.2')] },
    '10.0.0.2',
  ],
  ['IPv4, not IPv6', { eth0: [address('fe80::1', 'IPv6'), address('10.0.0.2')] }, '10.0.0.2'],
  ['not an address without a router', { 'Wi-Fi': [address('169.254.1.1')] }, '127.0.0.1'],
  ['loopback without a network', {}, '127.0.0.1'],
])(
  'links for phones contain this computer’s address on the restaurant’s network, preferably its Wi-Fi address: %s',
  (_case, interfaces, chosen) => {
    const network = new NetworkService(() => ({ ...LOOPBACK, ...interfaces }));
    expect(network.getLocalIp()).toBe(chosen);
    expect(network.getServerUrls(3003).kitchen).toBe(`http://${chosen}:3003/pdvremoto/#/kitchen`);
  },
);
