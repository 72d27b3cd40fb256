import type { Answer } from './stand-in';

export interface WebDish {
  localId: string;
  name: string;
  price: number;
  active: boolean;
  imageBase64: string | null;
  extraGroupsJson: string | null;
  extrasJson: string | null;
}

/** The restaurant's upload to the web menu: its menu, its own data and its settings. */
export interface WebCatalogue {
  restaurantName: string;
  couponsJson: string | null;
  notificationsJson: string | null;
  deliveryFeesJson: string;
  categories: { localId: string; name: string; active: boolean; products: WebDish[] }[];
  [field: string]: unknown;
}

interface WebOrderDetails {
  type: 'DELIVERY' | 'TAKE_AWAY' | 'TABLE';
  name: string;
  phone: string;
  address?: string;
  neighborhood?: string;
  tableNumber?: string;
  items: { localProductId: string; name: string; price: number; quantity: number; [field: string]: unknown }[];
  deliveryFee: number;
  discount: number;
  couponCode?: string;
  paymentMethod: string;
  paymentChange?: number | string;
}

export interface WebOrder {
  id: string;
  details: WebOrderDetails;
  /** The statuses that the restaurant has sent for this order, such as CONFIRMED and READY, in order. */
  statuses: string[];
}

interface WebTableCall {
  id: number;
  tableNumber: string;
  type: 'WAITER' | 'BILL';
  [field: string]: unknown;
}

interface Account {
  slug: string;
  menu?: { digitalMenuConfig: object; digitalMenuCategories?: object[] };
}
type WebRoute = (body: Record<string, unknown>, account: Account | undefined) => Answer;

const CUSTOMERS = [
  { name: 'Júlia Prado', phone: '(11) 97777-1001', address: 'Rua Augusta, 900, ap. 12', neighborhood: 'Consolação' },
  { name: 'Otávio Reis', phone: '11 97777-1002', address: 'Rua Frei Caneca, 33', neighborhood: 'Bela Vista' },
  { name: 'Helena Dias', phone: '+55 11 97777-1003', address: 'Alameda Santos, 1210', neighborhood: 'Jardins' },
];
const PAYMENTS = ['pix', 'credit', 'cash'];

/**
 * Stands in for the web menu. `catalogue` is the restaurant's last upload. `placeOrder()` and `call()` are a customer's
 * actions. Orders and calls are sent with each poll until the restaurant acknowledges them.
 */
export class WebMenu {
  catalogue: WebCatalogue | undefined;
  /** The day's figures that the restaurant sent with its last poll. */
  snapshot: unknown;
  readonly orders: WebOrder[] = [];
  private waitingOrders: WebOrder[] = [];
  private waitingCalls: WebTableCall[] = [];
  private lastCall = 0;

  /** Places an order. Customer, size and payment change from order to order, unless `details` sets them. */
  placeOrder(details: Partial<WebOrderDetails> = {}): WebOrder {
    const number = this.orders.length;
    const dishes = this.catalogue?.categories.flatMap(({ products }) => products).filter(({ active }) => active) ?? [];
    const chosen = dishes.filter((_, index) => (index + number) % 4 === 0).slice(0, 1 + (number % 3));
    const order: WebOrder = {
      id: `web-${number + 1}`,
      details: {
        type: number % 3 === 2 ? 'TAKE_AWAY' : 'DELIVERY',
        ...CUSTOMERS[number % CUSTOMERS.length]!,
        items: chosen.map(({ localId, name, price }) => ({ localProductId: localId, name, price, quantity: 1 })),
        deliveryFee: 6,
        discount: 0,
        paymentMethod: PAYMENTS[number % PAYMENTS.length]!,
        ...details,
      },
      statuses: [],
    };
    this.orders.push(order);
    this.waitingOrders.push(order);
    return order;
  }

  /** A guest at a table calls the waiter, or asks for the bill. */
  call(tableNumber: string, details: Partial<WebTableCall> = {}): void {
    this.waitingCalls.push({ id: ++this.lastCall, tableNumber, type: 'WAITER', ...details });
  }

  readonly routes: Record<string, WebRoute> = {
    '/sync/catalog': forAccounts((body, account) => {
      const { categories, ...restaurant } = (this.catalogue = body as unknown as WebCatalogue);
      account.menu = { digitalMenuConfig: restaurant, digitalMenuCategories: categories };
      return accept();
    }),
    '/sync/poll': forAccounts(({ snapshot }, { slug }) => {
      this.snapshot = snapshot;
      return accept({
        pendingOrders: this.waitingOrders.map(({ id, details }) => ({ id, ...details })),
        pendingTableCalls: this.waitingCalls,
        slug,
      });
    }),
    '/sync/orders/acknowledge': forAccounts(({ ids }) => {
      this.waitingOrders = this.waitingOrders.filter(({ id }) => !(ids as unknown[]).includes(id));
      return accept();
    }),
    '/sync/table-calls/acknowledge': forAccounts(({ ids }) => {
      this.waitingCalls = this.waitingCalls.filter(({ id }) => !(ids as unknown[]).includes(id));
      return accept();
    }),
    '/sync/orders/update-status': forAccounts(({ orderId, status }) => {
      const order = this.orders.find(({ id }) => id === orderId);
      if (!order) return { status: 404, body: { error: 'Pedido não encontrado' } };
      order.statuses.push(String(status));
      return accept();
    }),
  };
}

const accept = (reply: object = {}): Answer => ({ status: 200, body: { success: true, ...reply } });

const forAccounts =
  (route: (body: Record<string, unknown>, account: Account) => Answer): WebRoute =>
  (body, account) =>
    account ? route(body, account) : { status: 401, body: { error: 'Sessão expirada' } };
