import { db, transaction } from '@main/db';
import { Refusal } from '@main/utils/errors';
import type {
  Conversation,
  CustomerFields,
  CustomerListFilters,
  CustomerOrder,
  CustomerPage,
} from '@shared/channels/customers';
import { conversations, customers, orderItems, orders } from '@shared/db/schema';
import type { Customer, OrderItem } from '@shared/types/records';
import { roundToCents } from '@shared/utils/money';
import { and, asc, count, desc, eq, getTableColumns, like, ne, or, type SQL, sql } from 'drizzle-orm';

import { mergeAddresses } from './customers/addresses';
import { createdAt as orderCreatedAt } from './orders/created-at';

const PAGE_SIZE = 20;

/** One customer for each phone, whichever channel they order through. */
export class CustomerService {
  list(filters: CustomerListFilters = {}): CustomerPage {
    const { page = 1, limit = PAGE_SIZE } = filters;
    const conditions = conditionsOf(filters);
    const data = db
      .select()
      .from(customers)
      .where(conditions)
      .orderBy(desc(sql`datetime(${customers.createdAt})`), desc(customers.id))
      .limit(limit)
      .offset((page - 1) * limit)
      .all();
    const totalCount = db.select({ count: count() }).from(customers).where(conditions).get()?.count ?? 0;
    return { data, totalCount, page, totalPages: Math.ceil(totalCount / limit) };
  }

  get(id: number): Customer | undefined {
    return db.select().from(customers).where(eq(customers.id, id)).get();
  }

  /** Registering a known phone again updates its customer, and adds to their addresses. */
  register(request: CustomerFields & { phone: string }): Customer {
    // A screen may send a whole record back, and its number with it.
    const customer = { ...request, id: undefined };
    return transaction(() => {
      const known = db.select().from(customers).where(eq(customers.phone, customer.phone)).get();
      if (!known) return db.insert(customers).values(customer).returning().get();
      const addresses = mergeAddresses(known.addresses, customer.addresses);
      return this.update(known.id, { ...customer, addresses }) ?? known;
    });
  }

  update(id: number, changes: CustomerFields): Customer | undefined {
    if (Object.values(changes).every((value) => value === undefined)) return this.get(id);
    return transaction(() => {
      if (changes.phone !== undefined) refuseTakenPhone(id, changes.phone);
      return db.update(customers).set(changes).where(eq(customers.id, id)).returning().get();
    });
  }

  /** Refused by the database while orders or conversations refer to them. */
  delete(id: number): void {
    db.delete(customers).where(eq(customers.id, id)).run();
  }

  block(id: number, reason: string): Customer | undefined {
    return this.update(id, { blocked: true, blockReason: reason });
  }

  unblock(id: number): Customer | undefined {
    return this.update(id, { blocked: false, blockReason: null });
  }

  /** Newest first. */
  getOrders(customerId: number): CustomerOrder[] {
    const found = db
      .select()
      .from(orders)
      .where(eq(orders.customerId, customerId))
      .orderBy(desc(orderCreatedAt), desc(orders.id))
      .all();
    const lines = db
      .select(getTableColumns(orderItems))
      .from(orderItems)
      .innerJoin(orders, eq(orders.id, orderItems.orderId))
      .where(eq(orders.customerId, customerId))
      .orderBy(asc(orderItems.id))
      .all();
    const itemsByOrder = new Map(found.map(({ id }) => [id, [] as OrderItem[]]));
    for (const line of lines) itemsByOrder.get(line.orderId)?.push(line);
    return found.map((order) => ({ ...order, items: itemsByOrder.get(order.id) ?? [] }));
  }

  getConversations(customerId: number): Conversation[] {
    return db
      .select()
      .from(conversations)
      .where(eq(conversations.customerId, customerId))
      .orderBy(desc(sql`datetime(${conversations.lastMessageAt})`), desc(conversations.id))
      .all();
  }

  /** Marketplace orders come in without being counted: this counts them all again. */
  recalculateStats(customerId: number): { totalOrders: number; totalSpent: number } {
    return transaction(() => {
      const stats = db
        .select({
          totalOrders: count(),
          totalSpent: sql<number>`coalesce(sum(${orders.total}) FILTER (WHERE ${orders.status} = 'delivered'), 0)`,
        })
        .from(orders)
        .where(eq(orders.customerId, customerId))
        .get();
      const figures = { totalOrders: stats?.totalOrders ?? 0, totalSpent: roundToCents(stats?.totalSpent ?? 0) };
      this.update(customerId, figures);
      return figures;
    });
  }
}

function conditionsOf({ search, vip, blocked, birthdayMonth }: CustomerListFilters): SQL | undefined {
  return and(
    search ? or(like(customers.name, `%${search}%`), like(customers.phone, `%${search}%`)) : undefined,
    vip === undefined ? undefined : eq(customers.vip, vip),
    blocked === undefined ? undefined : eq(customers.blocked, blocked),
    birthdayMonth ? eq(sql`strftime('%m', ${customers.birthday})`, String(birthdayMonth).padStart(2, '0')) : undefined,
  );
}

function refuseTakenPhone(id: number, phone: string): void {
  const other = db
    .select({ name: customers.name })
    .from(customers)
    .where(and(eq(customers.phone, phone), ne(customers.id, id)))
    .get();
  if (other) throw new Refusal(`Este telefone já é do cliente ${other.name || phone}`);
}

export const customerService = new CustomerService();
