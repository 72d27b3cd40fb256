/*
 * Puts one hub through the same storm at iFood and 99Food together, with both marketplaces placing
 * orders in each round. `goOn` plays the staff through the hub's own channels and the couriers and
 * customers through the marketplaces, so each order moves only as both sides react to each other.
 * After the last round the trouble ends, a restart follows, and the test polls until the whole
 * board is final. The marketplaces' own records then serve as the truth for statuses, actions and
 * payouts.
 */
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import { isFinalStatus } from '@shared/utils/status.utils';
import Database from 'better-sqlite3';
import { expect, test, vi } from 'vitest';

import { seededChance } from './support/chance';
import { startHub } from './support/hub';
import { openAtMarketplaces } from './support/marketplaces';
import { connect } from './support/restaurant';

/**
 * The number of orders at each marketplace. To test a whole night: `STORM_ORDERS=2000 npx vitest run
 * tests/marketplace-storm.test.ts`.
 */
const ORDERS = Number(process.env.STORM_ORDERS ?? 120);
const ROUNDS = 24;
const POWER_CUTS = [5, 9, 14, 20];
// Allows 200 ms for each order per marketplace, so 84 seconds with the default of 120.
vi.setConfig({ testTimeout: 60_000 + ORDERS * 200 });

const STORM = {
  failedPolls: 0.2,
  heldBack: 0.2,
  doubled: 0.2,
  shuffled: 0.5,
  failedDetails: 0.1,
  failedAcknowledgements: 0.3,
  failedActions: 0.05,
};

/**
 * The payment methods whose money comes through the marketplace and must therefore appear as a
 * payout. They are compared exactly, including case.
 */
const PAID_ONLINE = ['ifood_online', '99food_online', 'carteira (DiDi Wallet)'];

test('each marketplace order is stored once, with its final status and payout, despite network errors and power cuts', async () => {
  const { ifood, ninefood, central, options, ...restaurant } = await openAtMarketplaces();
  // Both are replaced at each power cut, so the helpers below must read these variables and not
  // keep copies.
  let { hub, ask } = restaurant;
  await ask('cash:open', { pin: '1234' });
  await ask('ai:updateConfig', { global_auto_confirm: true });
  await ask('ifood:updateSettings', { settings: { autoLaunchReceivables: true } });
  await ask('99food:updateSettings', { settings: { autoLaunchReceivables: true } });

  const chance = seededChance(13);
  const board = () => ask('orders:list', { limit: 100_000 });

  /** Opens both stores, so that ZarnFood fetches new orders at once instead of at its next interval. */
  async function openStores() {
    await ask('ifood:setMerchantStatus', { operation: 'open' });
    await ask('99food:setMerchantStatus', { operation: 'open' });
  }

  /**
   * Moves all orders on, as the kitchen, the couriers and the customers would. `cancellations` is the probability that
   * a customer cancels an open order.
   */
  async function goOn(cancellations: number) {
    for (const { id, status, source, externalStatus, paymentMethod } of await board()) {
      // The marketplace has already concluded these orders while ours is still open. They are paid
      // first and then delivered, so that they too reach a final status.
      if (externalStatus === 'CONCLUDED' && !isFinalStatus(status)) {
        await ask('orders:pay', { id, paymentMethod });
        await ask('orders:updateStatus', { id, status: 'delivered' });
      }
      if (status !== 'confirmed') continue;
      // The status differs by marketplace, and so does the action checked at the end: 'delivering'
      // goes with iFood's 'dispatch', and 'ready' with 99Food's 'ready'.
      await ask('orders:updateStatus', { id, status: source === 'ifood' ? 'delivering' : 'ready' });
    }
    for (const { id, status } of ifood.orders.all) {
      if (status === 'DISPATCHED') ifood.orders.sendEvent(id, 'CONCLUDED');
      else if (!isOver(status) && chance() < cancellations) ifood.orders.sendEvent(id, 'CANCELLED');
    }
    // 99Food's orders go from 'ready' straight to 'delivered', without a dispatched step as at
    // iFood. As there, an order at this step is never cancelled.
    for (const order of ninefood.orders.all) {
      if (order.status === 'ready') ninefood.orders.move(order, 'delivered');
      else if (!isOver(order.status) && chance() < cancellations) ninefood.orders.move(order, 'cancelled');
    }
  }

  async function loseThePower() {
    await hub.kill();
    hub = await startHub(options);
    ask = await connect(hub);
  }

  ifood.orders.setTrouble(STORM);
  ninefood.orders.setTrouble(STORM);
  for (let round = 1; round <= ROUNDS; round++) {
    for (let order = 0; order < ORDERS / ROUNDS; order++) {
      ifood.orders.placeOrder();
      ninefood.orders.placeOrder();
    }
    await openStores();
    await wait(chance() * 300);
    if (POWER_CUTS.includes(round)) await loseThePower();
    await goOn(0.02);
  }

  ifood.orders.setTrouble({});
  ninefood.orders.setTrouble({});
  // Built after the last round, when no more orders are placed, so its length is the number the
  // board must reach.
  const placed = [...ifood.orders.all, ...ninefood.orders.all];
  const isSettled = async () => {
    await openStores();
    await goOn(0);
    const orders = await board();
    return orders.length >= placed.length && orders.every(({ status }) => isFinalStatus(status));
  };
  await loseThePower(); // a restart retries everything that is waiting for its next retry
  // With 120 orders at each marketplace this is 32 seconds from now. After that the loop gives up
  // and the comparisons below report what is unsettled.
  const dawn = Date.now() + 20_000 + ORDERS * 100;
  while (!(await isSettled()) && Date.now() < dawn) await wait(200);

  const orders = await board();
  // iFood's 'CONCLUDED' and 99Food's 'delivered' both become 'delivered' here. Our own status is
  // compared as it is, so an order stuck in any other status fails.
  const there = placed.map(({ id, status }) => `${id} ${isCancelled(status) ? 'cancelled' : 'delivered'}`);
  expect(orders.map(({ externalId, status }) => `${externalId} ${status}`).toSorted()).toEqual(there.toSorted());
  for (const { actions, status } of placed.filter((order) => !isCancelled(order.status))) {
    // A final status of 'CONCLUDED' marks an iFood order. A repeated 'confirm', or a missing last
    // step, fails the comparison.
    expect(actions).toEqual(['confirm', status === 'CONCLUDED' ? 'dispatch' : 'ready']);
  }
  await hub.stop();

  const database = new Database(join(options.dataFolder, 'restaurante.db'));
  // A payout stored twice would give its order id twice and fail the comparison below, which also
  // relies on the board listing the highest id first.
  const paidOut = database.prepare('SELECT order_id FROM financial_record_items ORDER BY order_id DESC').pluck().all();
  const owed = orders.filter(({ status, paymentMethod }) => status === 'delivered' && isPaidOnline(paymentMethod));
  expect(paidOut).toEqual(owed.map(({ id }) => id));
  // With the default, 240 orders are placed and more than 30 must be owed, so the check above
  // can't pass on an empty list.
  expect(owed.length).toBeGreaterThan(ORDERS / 4);
  await Promise.all([ifood.close(), ninefood.close(), central.close()]);
});

/**
 * Ignores case because iFood writes 'CANCELLED' and 99Food 'cancelled'. These constants may stand
 * below the test because its callback runs only after the module has loaded.
 */
const isCancelled = (status: string): boolean => status.toLowerCase() === 'cancelled';
const isOver = (status: string): boolean => isCancelled(status) || ['CONCLUDED', 'delivered'].includes(status);
const isPaidOnline = (method: string | null): boolean => PAID_ONLINE.includes(method ?? '');
