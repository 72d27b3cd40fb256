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

const ORDERS: { minutesAgo: number; status: OrderStatus; dishes: string[]; customer?: number; payment?: string }[] = [
  { minutesAgo: 95, status: 'delivered', dishes: ['Portuguesa', 'Guaraná lata'], customer: 0, payment: 'pix' },
  { minutesAgo: 80, status: 'delivered', dishes: ['Lasanha à bolonhesa', 'Pudim de leite'], payment: 'credit' },
  { minutesAgo: 42, status: 'delivering', dishes: ['Quatro queijos', 'Margherita'], customer: 1, payment: 'pix' },
  { minutesAgo: 26, status: 'ready', dishes: ['Nhoque ao sugo', 'Água com gás'], payment: 'cash' },
  { minutesAgo: 24, status: 'preparing', dishes: ['Calabresa', 'Calabresa', 'Guaraná lata'], customer: 2 },
  { minutesAgo: 11, status: 'preparing', dishes: ['Espaguete ao alho e óleo'], payment: 'debit' },
  { minutesAgo: 4, status: 'confirmed', dishes: ['Margherita', 'Petit gâteau'], customer: 0, payment: 'pix' },
  { minutesAgo: 1, status: 'new', dishes: ['Portuguesa', 'Suco de laranja'], customer: 1 },
];

const CUSTOMERS = [
  { name: 'Helena Prado', phone: '11987650001', address: 'Rua das Laranjeiras, 120' },
  { name: 'Caio Menezes', phone: '11987650002', address: 'Avenida Central, 845, ap. 31' },
  { name: 'Rosa Albuquerque', phone: '11987650003', address: 'Travessa do Sol, 9' },
];

/** A trattoria in the middle of its evening, with its owner signed in. */
export async function openSampleRestaurant(owner: { name: string; email: string; password: string }): Promise<void> {
  await authService.registerAdmin({ ...owner, pin: '1234', isRegister: false });
  const { token, user } = await authService.login(owner.email, owner.password);
  store.set('token', token);
  store.set('user', user);
  restaurantService.update({ name: 'Cantina da Benta', phone: '1130304040', address: 'Rua do Forno, 77' });
  const menu = writeMenu();
  db.insert(tables)
    .values(Array.from({ length: 12 }, (_, index) => ({ number: index + 1, seats: index % 3 === 0 ? 6 : 4 })))
    .run();
  cashierService.openSession({ initialFloat: 200, openedBy: owner.name });

  const customers = CUSTOMERS.map(({ name, phone }) => customerService.register({ name, phone }));
  for (const { minutesAgo, status, dishes, customer, payment } of ORDERS) {
    const chosen = dishes.map((name) => menu.get(name)!);
    const total = sumMoney(chosen.map(({ price }) => price));
    orderService.createOrder({
      silent: true,
      order: {
        source: 'counter',
        orderType: customer === undefined ? 'pickup' : 'delivery',
        customerId: customer === undefined ? null : customers[customer]!.id,
        addressSnapshot: customer === undefined ? null : CUSTOMERS[customer]!.address,
        status,
        subtotal: total,
        total,
        paymentMethod: payment ?? null,
        paymentStatus: payment ? 'paid' : 'pending',
        createdAt: new Date(Date.now() - minutesAgo * 60_000).toISOString(),
      },
      items: chosen.map(({ id, name, price }) => ({ productId: id, productName: name, unitPrice: price, quantity: 1 })),
    });
  }
}

function writeMenu(): Map<string, Product> {
  const menu = new Map<string, Product>();
  for (const [sortOrder, [name, dishes]] of Object.entries(MENU).entries()) {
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

function offerCrust(productId: number): void {
  const group = db.insert(productExtraGroups).values({ productId, name: 'Borda' }).returning().get();
  db.insert(extraGroupItems)
    .values([
      { groupId: group.id, name: 'Catupiry', price: 9 },
      { groupId: group.id, name: 'Cheddar', price: 8 },
    ])
    .run();
}
