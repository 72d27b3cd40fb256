/*
 * Runs a restaurant's hub against local iFood and central servers while deliveries fail, repeat or
 * arrive out of order and the hub is killed several times, then checks that nothing was lost or
 * doubled. Each round places orders, asks the hub to look for them, perhaps cuts the power, and
 * moves the orders on from both sides. Once the trouble is switched off, the test repeats the same
 * steps until each order has a final status. It then compares the board with iFood's orders, and
 * the payout rows in the database with the delivered orders paid online.
 */
import { mkdtempSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import { userDataFolder } from '@main/config/paths';
import { isFinalStatus } from '@shared/utils/status.utils';
import Database from 'better-sqlite3';
import { expect, test, vi } from 'vitest';

import { startCentralServer } from './peers/central-server';
import { startIfood } from './peers/ifood';
import type { IfoodOrder } from './peers/ifood-orders';
import { seededChance } from './support/chance';
import { startHub } from './support/hub';
import { connect, openRestaurant } from './support/restaurant';

/** A whole night: `STORM_ORDERS=2000 npx vitest run tests/ifood-storm.test.ts`. */
const ORDERS = Number(process.env.STORM_ORDERS ?? 120);
/**
 * By default 120 / 24 gives 5 orders a round. A number that doesn't divide evenly is rounded up in
 * each round: 100 / 24 is about 4.2, so 5 are placed a round, 120 in all.
 */
const ROUNDS = 24;
const POWER_CUTS = [5, 9, 14, 20];
vi.setConfig({ testTimeout: 60_000 + ORDERS * 100 });

const STORM = {
  failedPolls: 0.2,
  heldBack: 0.2,
  doubled: 0.2,
  shuffled: 0.5,
  failedDetails: 0.1,
  failedAcknowledgements: 0.3,
  failedActions: 0.05,
};

test('whatever the network and the power do, every order is on the board once, and so is what became of it', async () => {
  const ifood = await startIfood();
  const central = await startCentralServer({ ifood });
  const options = {
    dataFolder: mkdtempSync(join(userDataFolder, 'storm-')),
    env: { ZARNFOOD_IFOOD_URL: ifood.url, ZARNFOOD_CENTRAL_URL: central.url, LOG_LEVEL: 'silent' },
  };
  let { hub, ask } = await openRestaurant(options);
  const pairing = await ask('ifood:generateUserCode');
  const authorizationCode = ifood.pairing.authorise(pairing.success ? pairing.userCode : '')!;
  expect(await ask('ifood:connect', { authorizationCode })).toEqual({ success: true });
  await ask('ifood:updateSettings', { settings: { autoConfirm: true, autoLaunchReceivables: true } });

  // The fixed seed repeats the same sequence of draws in each run. The timing of the hub still
  // varies, so which order gets which draw may differ.
  const chance = seededChance(13);
  // The limit has to stay above the number of orders placed, because the checks below need the
  // whole board.
  const board = () => ask('orders:list', { limit: 100_000 });
  const isOver = ({ status }: IfoodOrder) => status === 'CONCLUDED' || status === 'CANCELLED';

  /** What the kitchen, the couriers and the customers do meanwhile. */
  async function goOn(cancellations: number) {
    for (const { id, status } of await board()) {
      if (status === 'confirmed') await ask('orders:updateStatus', { id, status: 'delivering' });
    }
    for (const order of ifood.orders.all.filter((each) => !isOver(each))) {
      // A dispatched order is concluded without a draw, so only orders that are still open and not
      // yet dispatched can be cancelled here.
      if (order.status === 'DISPATCHED') ifood.orders.sendEvent(order.id, 'CONCLUDED');
      else if (chance() < cancellations) ifood.orders.sendEvent(order.id, 'CANCELLED');
    }
  }

  async function loseThePower() {
    await hub.kill();
    // The same options mean the same data folder, so the new hub finds the database that the
    // killed one left behind.
    hub = await startHub(options);
    // `board` and `goOn` read `ask` at each call, so replacing it here is enough to move them to
    // the new hub.
    ask = await connect(hub);
  }

  ifood.orders.setTrouble(STORM);
  for (let round = 1; round <= ROUNDS; round++) {
    for (let order = 0; order < ORDERS / ROUNDS; order++) ifood.orders.placeOrder();
    await ask('ifood:setMerchantStatus', { operation: 'open' }); // looks for orders at once
    // The pause of up to 300 ms lets a power cut hit the hub at a different point of its work each
    // time.
    await wait(chance() * 300);
    if (POWER_CUTS.includes(round)) await loseThePower();
    await goOn(0.02);
  }

  ifood.orders.setTrouble({});
  const isSettled = async () => {
    await ask('ifood:setMerchantStatus', { operation: 'open' });
    // With a probability of 0 no draw is below it, so no new cancellations arrive and the orders
    // can come to rest.
    await goOn(0);
    const orders = await board();
    // Uses `>=` so that a doubled order doesn't keep the loop waiting: the exact comparison below
    // reports it.
    return orders.length >= ifood.orders.all.length && orders.every(({ status }) => isFinalStatus(status));
  };
  await loseThePower(); // a start tries at once what waits for its next try
  // For 120 orders this allows 26 seconds. Running out of time doesn't fail by itself; the
  // comparisons below then show what differs.
  const dawn = Date.now() + 20_000 + ORDERS * 50;
  while (!(await isSettled()) && Date.now() < dawn) await wait(200);

  const orders = await board();
  const there = ifood.orders.all.map(({ id, status }) => `${id} ${status}`);
  const here = orders.map(
    ({ externalId, status }) => `${externalId} ${status === 'delivered' ? 'CONCLUDED' : 'CANCELLED'}`,
  );
  expect(here.toSorted()).toEqual(there.toSorted());
  for (const order of ifood.orders.all.filter(({ status }) => status === 'CONCLUDED')) {
    // The exact list also fails if an action reached iFood twice or in the wrong order.
    expect(order.actions).toEqual(['confirm', 'dispatch']);
  }
  await hub.stop();

  const database = new Database(join(options.dataFolder, 'restaurante.db'));
  // There is no DISTINCT, so an order that was paid out twice shows up twice. The descending ids
  // have to match the order in which the board lists its orders, as the lists are compared
  // unsorted.
  const paidOut = database.prepare('SELECT order_id FROM financial_record_items ORDER BY order_id DESC').pluck().all();
  const owed = orders.filter(({ status, paymentMethod }) => status === 'delivered' && paymentMethod === 'ifood_online');
  expect(paidOut).toEqual(owed.map(({ id }) => id));
  // Keeps the payout check from passing on an almost empty list: with 120 orders, more than 12
  // must be owed.
  expect(owed.length).toBeGreaterThan(ORDERS / 10);
  await Promise.all([ifood.close(), central.close()]);
});
