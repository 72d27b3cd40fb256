/*
 * Builds a demo evening in the app's own database: an owner account, a menu, a table plan, an open
 * cashier session, customers and orders of different ages and statuses. The constants are the
 * script, and `openSampleRestaurant()` plays it, partly through the app's services and partly with
 * direct inserts. The constants refer to each other loosely, orders to dishes by name and to
 * customers by index, so a renamed dish or a reordered customer changes what the orders mean. Rows
 * are written in the order of their dependencies: the menu and the customers come before the
 * orders that need their ids.
 */
import { db } from '@main/db';
import { authService } from '@main/services/auth.service';
import { cashierService } from '@main/services/cashier.service';
import { customerService } from '@main/services/customer.service';
import { orderService } from '@main/services/order.service';
import { restaurantService } from '@main/services/restaurant.service';
import { store } from '@main/services/store.service';
import { categories, extraGroupItems, productExtraGroups, products, tables } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import type { OrderStatus } from '@shared/types/values';
import { sumMoney } from '@shared/utils/money';

/**
 * The order here is the order on the menu: `writeMenu()` numbers the categories and the dishes
 * within each from 0. Dish names must be unique across categories, because orders find a dish by
 * its name alone.
 */
const MENU: Record<string, { name: string; price: number; description?: string; needsPreparation?: boolean }[]> = {
  Pizzas: [
    { name: 'Margherita', price: 49.9, description: 'Molho de tomate, muçarela e manjericão fresco' },
    { name: 'Calabresa', price: 47.5, description: 'Calabresa fatiada, cebola e azeitonas' },
    { name: 'Quatro queijos', price: 56.9, description: 'Muçarela, provolone, gorgonzola e parmesão' },
    { name: 'Portuguesa', price: 54.9, description: 'Presunto, ovo, ervilha, cebola e muçarela' },
  ],
  Massas: [
    { name: 'Lasanha à bolonhesa', price: 38.9, description: 'Serve uma pessoa' },
    { name: 'Nhoque ao sugo', price: 34.5 },
    { name: 'Espaguete ao alho e óleo', price: 29.9 },
  ],
  Sobremesas: [
    { name: 'Pudim de leite', price: 12, needsPreparation: false },
    { name: 'Petit gâteau', price: 19.9 },
  ],
  Bebidas: [
    { name: 'Guaraná lata', price: 7, needsPreparation: false },
    { name: 'Água com gás', price: 5.5, needsPreparation: false },
    { name: 'Suco de laranja', price: 11.9 },
  ],
};

/**
 * An order in shorthand. `placeOf()` turns the optional fields into one of three order types, and
 * the rest is worked out when the order is created.
 */
interface SampleOrder {
  /**
   * Counted back from the moment of seeding, so the evening looks current whenever it is opened.
   */
  minutesAgo: number;
  status: OrderStatus;
  /**
   * Quantities by dish name. Each name must be spelled exactly as in `MENU`.
   */
  dishes: Record<string, number>;
  /** The index of the customer to deliver to. An order without this and without a table is picked up. */
  deliverTo?: number;
  /**
   * Takes precedence over `deliverTo` if both are set.
   */
  table?: number;
  /**
   * Used only for pickup orders; deliveries take their customer from `deliverTo`.
   */
  name?: string;
  /**
   * If set, the order counts as paid. Without it, the payment is pending and has no method.
   */
  payment?: string;
}

/**
 * Sorted from oldest to newest, which is also the order in which they are inserted.
 */
const ORDERS: SampleOrder[] = [
  { minutesAgo: 95, status: 'delivered', dishes: { Portuguesa: 1, 'Guaraná lata': 2 }, deliverTo: 0, payment: 'pix' },
  { minutesAgo: 80, status: 'delivered', dishes: { 'Lasanha à bolonhesa': 2 }, name: 'Bruno', payment: 'credit' },
  { minutesAgo: 72, status: 'delivered', dishes: { Portuguesa: 1, Margherita: 1, 'Guaraná lata': 4 }, table: 3 },
  { minutesAgo: 48, status: 'delivered', dishes: { 'Nhoque ao sugo': 2, 'Suco de laranja': 2 }, table: 8 },
  {
    minutesAgo: 42,
    status: 'delivering',
    dishes: { 'Quatro queijos': 1, Margherita: 1 },
    deliverTo: 1,
    payment: 'pix',
  },
  { minutesAgo: 37, status: 'delivering', dishes: { Calabresa: 1, 'Pudim de leite': 2 }, deliverTo: 3 },
  {
    minutesAgo: 26,
    status: 'ready',
    dishes: { 'Nhoque ao sugo': 1, 'Água com gás': 1 },
    name: 'Marina',
    payment: 'cash',
  },
  { minutesAgo: 24, status: 'preparing', dishes: { Calabresa: 2, 'Guaraná lata': 1 }, deliverTo: 2 },
  { minutesAgo: 19, status: 'ready', dishes: { 'Espaguete ao alho e óleo': 1 }, name: 'Otávio', payment: 'debit' },
  {
    minutesAgo: 11,
    status: 'preparing',
    dishes: { Margherita: 2, 'Suco de laranja': 2 },
    name: 'Lívia',
    payment: 'pix',
  },
  { minutesAgo: 9, status: 'preparing', dishes: { 'Petit gâteau': 2 }, table: 8 },
  { minutesAgo: 7, status: 'confirmed', dishes: { Margherita: 1, 'Petit gâteau': 1 }, deliverTo: 0, payment: 'pix' },
  { minutesAgo: 5, status: 'confirmed', dishes: { 'Lasanha à bolonhesa': 1 }, name: 'Renato' },
  { minutesAgo: 2, status: 'new', dishes: { Portuguesa: 1, 'Suco de laranja': 1 }, deliverTo: 1 },
];

/**
 * `deliverTo` is an index into this list, so new customers belong at the end.
 */
const CUSTOMERS = [
  { name: 'Helena Prado', phone: '11987650001', address: 'Rua das Laranjeiras, 120' },
  { name: 'Caio Menezes', phone: '11987650002', address: 'Avenida Central, 845, ap. 31' },
  { name: 'Rosa Albuquerque', phone: '11987650003', address: 'Travessa do Sol, 9' },
  { name: 'Joaquim Teles', phone: '11987650004', address: 'Rua da Estação, 31' },
];

/** Twelve square tables in two rows in the dining room, and three round ones outside. */
const TABLES = Array.from({ length: 15 }, (_, index) => {
  // Indexes 12 to 14, which are tables 13 to 15.
  const isOutside = index >= 12;
  // Six tables fit in a row, 140 apart, and rows are 150 apart. Table 8 has index 7, so it stands
  // at posX 30 + 1 * 140 = 170 and posY 30 + 1 * 150 = 180. The first table of each row has six
  // seats.
  return {
    number: index + 1,
    seats: index % 6 === 0 ? 6 : 4,
    shape: isOutside ? ('round' as const) : ('square' as const),
    area: isOutside ? 'Varanda' : 'Salão',
    posX: 30 + (index % 6) * 140,
    posY: 30 + Math.floor(index / 6) * 150,
  };
});

/** Fills the database with a sample restaurant in the middle of its evening, and signs its owner in. */
export async function openSampleRestaurant(owner: { name: string; email: string; password: string }): Promise<void> {
  // The account has to exist before the login below, which uses the same email and password.
  await authService.registerAdmin({ ...owner, pin: '1234', isRegister: false });
  const { token, user } = await authService.login(owner.email, owner.password);
  store.set('token', token);
  store.set('user', user);
  restaurantService.update({
    name: 'Cantina da Benta',
    phone: '1130304040',
    address: 'Rua do Forno, 77',
    deliveryFee: 6,
    aiEnabled: true,
  });
  // Orders need the ids that the database gives the products, so the menu is written first and
  // kept by name.
  const menu = writeMenu();
  db.insert(tables).values(TABLES).run();
  cashierService.openSession({ initialFloat: 200, openedBy: owner.name });

  // Keeps the order of `CUSTOMERS`, so one index finds both the registered customer and the
  // address. The address isn't registered; it goes only into the orders.
  const customers = CUSTOMERS.map(({ name, phone }) => customerService.register({ name, phone }));
  // Compares with undefined because 0 is a valid customer index: a plain truth test would turn the
  // first customer's deliveries into pickups.
  const placeOf = ({ deliverTo, table, name }: Pick<SampleOrder, 'deliverTo' | 'table' | 'name'>) => {
    if (table !== undefined) return { orderType: 'table', tableNumber: table } as const;
    if (deliverTo === undefined) return { orderType: 'pickup', externalCustomerName: name } as const;
    const { address } = CUSTOMERS[deliverTo]!;
    return { orderType: 'delivery', customerId: customers[deliverTo]!.id, addressSnapshot: address } as const;
  };
  for (const { minutesAgo, status, dishes, deliverTo, table, name, payment } of ORDERS) {
    const items = Object.entries(dishes).map(([dish, quantity]) => {
      // A dish that isn't on the menu stops the seeding here with a TypeError.
      const { id, name: productName, price } = menu.get(dish)!;
      return { productId: id, productName, unitPrice: price, quantity };
    });
    // For the first order, one Portuguesa at 54.9 and two Guaraná lata at 7 make 54.9 + 14 = 68.9.
    const total = sumMoney(items.map(({ unitPrice, quantity }) => unitPrice * quantity));
    orderService.createOrder({
      silent: true,
      items,
      order: {
        ...placeOf({ deliverTo, table, name }),
        source: 'counter',
        status,
        subtotal: total,
        total,
        paymentMethod: payment ?? null,
        paymentStatus: payment ? 'paid' : 'pending',
        createdAt: new Date(Date.now() - minutesAgo * 60_000).toISOString(),
      },
    });
  }
}

/**
 * Inserts categories, dishes and crusts, and returns the stored products by name, including their
 * new ids.
 */
function writeMenu(): Map<string, Product> {
  const menu = new Map<string, Product>();
  // The outer `entries()` adds the position: Pizzas gets 0, Massas 1.
  for (const [sortOrder, [name, dishes]] of Object.entries(MENU).entries()) {
    // `returning()` hands back the inserted row, whose id the products below refer to.
    const category = db.insert(categories).values({ name, sortOrder }).returning().get();
    for (const [position, dish] of dishes.entries()) {
      const product = db
        .insert(products)
        .values({ ...dish, categoryId: category.id, sortOrder: position })
        .returning()
        .get();
      menu.set(product.name, product);
      if (name === 'Pizzas') offerCrust(product.id);
    }
  }
  return menu;
}

/**
 * Gives one product its own group of extras. Groups aren't shared, so each pizza adds one group
 * and two items.
 */
function offerCrust(productId: number): void {
  const group = db.insert(productExtraGroups).values({ productId, name: 'Borda' }).returning().get();
  db.insert(extraGroupItems)
    .values([
      { groupId: group.id, name: 'Catupiry', price: 9 },
      { groupId: group.id, name: 'Cheddar', price: 8 },
    ])
    .run();
}
