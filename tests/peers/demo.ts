import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { startCentralServer } from './central-server';
import { placeEveningOrders } from './evening';
import { startIfood } from './ifood';
import { startNinefood } from './ninefood';
import { startWhatsApp } from './whatsapp';

const OWNER = { name: 'Dona Benta', email: 'benta@exemplo.com', password: 'segredo' };

const ifood = await startIfood();
ifood.catalog.fillWithSample();
const ninefood = await startNinefood();
ninefood.catalog.fillWithSample();
ninefood.pairing.authorise();
const central = await startCentralServer({
  accounts: [
    {
      ...OWNER,
      slug: 'cantina-da-benta',
      ifoodSession: { ...ifood.pairing.grant(), merchantId: ifood.merchants[0]!.id, status: 'active', settings: {} },
      ninefoodShop: ninefood.pairing.shops[0]!.shopId,
    },
  ],
  ifood,
  ninefood,
});
const whatsapp = await startWhatsApp();
const dataFolder = mkdtempSync(join(tmpdir(), 'zarnfood-demo-'));
Object.assign(process.env, {
  ZARNFOOD_DATA: dataFolder,
  ZARNFOOD_CENTRAL_URL: central.url,
  ZARNFOOD_MENU_URL: central.url,
  ZARNFOOD_IFOOD_URL: ifood.url,
  ZARNFOOD_99FOOD_URL: ninefood.url,
  ZARNFOOD_WHATSAPP_URL: whatsapp.url,
});
process.once('exit', () => rmSync(dataFolder, { recursive: true, force: true, maxRetries: 5 }));

// Imported only now, because these modules read the variables that are set above as soon as they load.
const { runMigrations, sqlite } = await import('@main/db');
const { runSeed } = await import('@main/db/seed');
const { APP_CONFIG } = await import('@main/config/app.config');
const { openSampleRestaurant } = await import('./sample-restaurant');
const { identifyThisComputer } = await import('@main/services/marketplaces/keeper');
await runMigrations();
await runSeed();
await openSampleRestaurant(OWNER);
sqlite.close();
// Registers this computer at the central server as the one that fetches the orders from iFood and 99Food, so that the
// hub fetches them from its start.
const account = central.accounts[0]!;
account.ninefoodKeeper = identifyThisComputer();
account.ifoodSession!.keeper = identifyThisComputer();

console.log(`\nConta: ${OWNER.email}, senha "${OWNER.password}", PIN 1234.`);
console.log(`Escreva ao restaurante como cliente: ${whatsapp.url}\n`);
const hub = spawn(process.execPath, ['dist/main/index.js'], { stdio: 'inherit' });
hub.once('exit', (code) => process.exit(code ?? 1));
void placeEveningOrders({ ifood, ninefood, central, whatsapp, network: `http://127.0.0.1:${APP_CONFIG.NETWORK_PORT}` });
// Ctrl+C also ends the hub. This process ignores it, and ends when the hub has ended.
process.on('SIGINT', () => {});
process.on('SIGTERM', () => hub.kill('SIGTERM'));
