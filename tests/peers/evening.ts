import { setTimeout as wait } from 'node:timers/promises';

import type { MenuCategory, SignedInWaiter } from '@shared/waiter-api';

import type { startCentralServer } from './central-server';
import type { startIfood } from './ifood';
import type { startNinefood } from './ninefood';
import type { startWhatsApp } from './whatsapp';

interface Services {
  ifood: Awaited<ReturnType<typeof startIfood>>;
  ninefood: Awaited<ReturnType<typeof startNinefood>>;
  central: Awaited<ReturnType<typeof startCentralServer>>;
  whatsapp: Awaited<ReturnType<typeof startWhatsApp>>;
  /** The hub's address on the restaurant's network, for waiters' phones and a second counter. */
  network: string;
}

const NEXT_GUEST_MS = 25_000;

/** Places orders as on a Friday evening, through every channel: at first several at once, then one after another. */
export async function placeEveningOrders({ ifood, ninefood, central, whatsapp, network }: Services): Promise<void> {
  const staff = new Staff(network);
  let guests = 0;
  const ways = [
    () => ifood.orders.placeOrder(),
    () => central.webMenu.placeOrder(),
    () => orderByChat(whatsapp, guests),
    () => staff.orderAtTable([2, 5, 11][guests % 3]!),
    () => ninefood.orders.placeOrder(),
    () => staff.sellAtCounter(),
    () => central.webMenu.call('5', { reason: 'Mais um copo' }),
  ];
  while (!(await staff.signIn()) || !central.webMenu.catalogue) await wait(1000);
  await Promise.all(ways.map(tryToOrder));
  for (;;) {
    await wait(NEXT_GUEST_MS);
    await tryToOrder(ways[guests++ % ways.length]!);
  }
}

/** Places an order and only prints an error: the hub may have been stopped, or its register closed. */
const tryToOrder = async (order: () => unknown) => {
  try {
    await order();
  } catch (error) {
    console.log(String(error));
  }
};

const CHATS = ['Boa noite!', 'Quero 1 Calabresa e 2 Guaraná lata', 'Rua das Flores, 12, pago com pix', 'Confirmo'];
const READING_MS = 2000;

/** Orders by WhatsApp. Each message is sent once the AI attendant's answers to the last one have ended. */
async function orderByChat(whatsapp: Services['whatsapp'], guest: number): Promise<void> {
  const phone = String(5511955550000 + guest);
  for (const text of CHATS) {
    whatsapp.write(phone, { text, name: 'Tereza Lima' });
    let heard = 0;
    do {
      heard = whatsapp.chatOf(phone).length;
      await wait(READING_MS);
    } while (whatsapp.chatOf(phone).at(-1)!.from === 'customer' || whatsapp.chatOf(phone).length > heard);
  }
}

/** Orders from a waiter's phone and from a second counter on the network. */
class Staff {
  private readonly network: string;
  private token = '';
  private orders = 0;

  constructor(network: string) {
    this.network = network;
  }

  /** Signs in and returns true, or false while the hub doesn't answer yet. */
  async signIn(): Promise<boolean> {
    try {
      this.token = ((await this.ask('/comanda/api/auth', { pin: '1234' })) as SignedInWaiter).token;
      return true;
    } catch {
      return false;
    }
  }

  async orderAtTable(tableNumber: number): Promise<void> {
    await this.ask('/comanda/api/orders', { tableNumber, items: await this.chooseDishes() });
  }

  async sellAtCounter(): Promise<void> {
    const items = await this.chooseDishes();
    const total = items.reduce((sum, { unitPrice, quantity }) => sum + unitPrice * quantity, 0);
    const order = { orderType: 'pickup', subtotal: total, total, paymentMethod: 'pix', externalCustomerName: 'Balcão' };
    await this.ask('/api/kitchen-ipc', { channel: 'pos:finalize', args: [{ order, items }] });
  }

  private async chooseDishes() {
    const menu = (await this.ask('/comanda/api/menu')) as MenuCategory[];
    const dishes = menu.flatMap(({ products }) => products);
    const [first, second] = [dishes[++this.orders % dishes.length]!, dishes.at(-(this.orders % 4) - 1)!];
    return [first, second].map(({ id, name, price }) => ({
      productId: id,
      productName: name,
      unitPrice: price,
      quantity: 1,
    }));
  }

  private async ask(path: string, body?: object): Promise<unknown> {
    const response = await fetch(this.network + path, {
      method: body ? 'POST' : 'GET',
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${this.token}` },
      body: body && JSON.stringify(body),
    });
    if (!response.ok) throw new Error(`${path}: ${await response.text()}`);
    return response.json();
  }
}
