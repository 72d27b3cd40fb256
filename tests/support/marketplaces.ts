import { mkdtempSync } from 'node:fs';
import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import { expect } from 'vitest';

import { startCentralServer } from '../peers/central-server';
import { startIfood } from '../peers/ifood';
import { startNinefood } from '../peers/ninefood';
import { openRestaurant } from './restaurant';

/**
 * Starts a hub that is paired with stores at iFood's and 99Food's stand-ins. To start it again with the same data, pass
 * the returned `options` to `startHub`.
 */
export async function openAtMarketplaces() {
  const ifood = await startIfood();
  const ninefood = await startNinefood();
  const central = await startCentralServer({ ifood, ninefood });
  const options = {
    dataFolder: mkdtempSync(join(userDataFolder, 'storm-')),
    env: {
      ZARNFOOD_IFOOD_URL: ifood.url,
      ZARNFOOD_99FOOD_URL: ninefood.url,
      ZARNFOOD_CENTRAL_URL: central.url,
      LOG_LEVEL: 'silent',
    },
  };
  const { hub, ask } = await openRestaurant(options);
  const pairing = await ask('ifood:generateUserCode');
  const authorizationCode = ifood.pairing.authorise(pairing.success ? pairing.userCode : '')!;
  expect(await ask('ifood:connect', { authorizationCode })).toEqual({ success: true });
  ninefood.pairing.authorise();
  expect(await ask('99food:connect', {})).toMatchObject({ connected: true });
  return { ifood, ninefood, central, options, hub, ask };
}
