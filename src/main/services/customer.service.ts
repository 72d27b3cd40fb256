/*
 * Stores customers and makes sure that one phone number, however it is written, leads to one
 * record. `register` looks for a known customer with `findByPhone` and either inserts a row or
 * merges the request into the stored one, while `update` first claims a changed number with
 * `takePhone`. Changes to an existing row go through `write`, which also queues the
 * 'customers:updated' event for after the commit. The steps of `register` and `update` share a
 * transaction, so a refusal halfway undoes the earlier ones.
 */
import { afterCommit, db, transaction } from '@main/db';
import { isPhone, mentions, phoneMentions } from '@main/db/conditions';
import { announce } from '@main/events';
import { Refusal } from '@main/utils/errors';
import { namesColumns, readInput } from '@main/utils/read-input';
import type { Conversation, CustomerOrder, CustomerPage, RegisteredCustomer } from '@shared/channels/customers';
import { conversations, customers, orderItems, orders } from '@shared/db/schema';
import {
  type CustomerBlock,
  customerBlock,
  type CustomerChange,
  customerChange,
  customerFilters,
  type CustomerListFilters,
  type NewCustomer,
  newCustomer,
} from '@shared/schemas/customers';
import type { Customer, OrderItem } from '@shared/types/records';
import { roundToCents } from '@shared/utils/money';
import { dialledDigits, searchedPhone } from '@shared/utils/search';
import { and, asc, count, desc, eq, getTableColumns, ne, or, type SQL, sql } from 'drizzle-orm';

import { addAddresses, changeAddresses } from './customers/addresses';
import { isUnnamed, leaveFormerNumbers, UNNAMED } from './customers/chats';
import { eraseCustomer } from './customers/erasure';
import { createdAt as orderCreatedAt } from './orders/created-at';

/**
 * The customers of all platforms. They are recognised by their phone numbers, even if these are written differently.
 */
export class CustomerService {
  list(filters: CustomerListFilters = {}): CustomerPage {
    const { page, limit, ...wanted } = readInput(customerFilters, filters);
    const conditions = conditionsOf(wanted);
    // `datetime` brings both stored formats to the same form: '2026-01-05T10:00:00.000Z' and
    // '2026-01-05 10:00:00' become equal. The id then decides, which keeps the order the same from
    // page to page.
    const data = db
      .select()
      .from(customers)
      .where(conditions)
      .orderBy(desc(sql`datetime(${customers.createdAt})`), desc(customers.id))
      .limit(limit)
      .offset((page - 1) * limit)
      .all();
    // A first page that isn't full already holds all matches, so the second query is skipped. With
    // a limit of 15, 4 rows mean a total of 4, but 15 rows may have more behind them and must be
    // counted.
    const isAll = page === 1 && data.length < limit;
    const totalCount = isAll ? data.length : countCustomers(conditions);
    return { data, totalCount, page, totalPages: Math.ceil(totalCount / limit) };
  }

  get(id: number): Customer | undefined {
    return db.select().from(customers).where(eq(customers.id, id)).get();
  }

  /**
   * Tries the number exactly as stored, then a number with the same dialled digits, then the
   * looser match of `isPhone`, where the oldest record wins. Without the middle step, a customer
   * whose number differs by the extra 9 could be returned instead of the exact one.
   */
  findByPhone(phone: string): Customer | undefined {
    const find = (condition: SQL) => db.select().from(customers).where(condition).orderBy(asc(customers.id)).all();
    const [known] = find(eq(customers.phone, phone));
    if (known) return known;
    const found = find(isPhone(customers.phone, phone));
    const withSameDigits = found.find((customer) => dialledDigits(customer.phone) === dialledDigits(phone));
    return withSameDigits ?? found[0];
  }

  nameIfUnnamed(known: Customer, name: string | null): Customer {
    // Returns the known customer unchanged if they have a name, if the given one is empty or the
    // placeholder, or if the row no longer exists.
    return (isUnnamed(known) && name && name !== UNNAMED && write(known.id, { name })) || known;
  }

  register(request: NewCustomer, keep?: 'name'): RegisteredCustomer {
    const customer = readInput(newCustomer, request);
    return transaction(() => {
      const known = this.findByPhone(customer.phone);
      if (!known) return announceChange(db.insert(customers).values(customer).returning().get());
      // A request without a name counts as having the same name, so it is never held back by
      // `keep`.
      const { name = known.name } = customer;
      const hasOtherName = name !== known.name && !isUnnamed(known);
      // Leaves before the write, so nothing else from the request is saved either.
      if (keep && hasOtherName) return { ...known, hasOtherName };
      // Stays undefined if no addresses were given. Drizzle leaves undefined columns out of an
      // update, so the stored addresses remain.
      const addresses = customer.addresses && addAddresses(known.addresses, customer.addresses);
      // Keep the stored phone number. The given one is the same, perhaps written differently.
      return write(known.id, { ...customer, phone: known.phone, addresses })!;
    });
  }

  update(request: CustomerChange, only?: 'changes'): Customer | undefined {
    const { id, ...changes } = readInput(customerChange, request);
    // Drizzle throws on an update without any column, so such a request just reads the customer.
    if (!namesColumns(changes)) return this.get(id);
    return transaction(() => {
      // Has to come before the write: it refuses a number that belongs to someone else, and
      // removes a placeholder customer who holds it.
      if (changes.phone !== undefined) takePhone(id, changes.phone);
      if (only && changes.addresses) {
        // With 'changes', the list contains only the addresses that differ and is merged into the
        // stored one. Otherwise the given list replaces the stored one completely.
        changes.addresses = changeAddresses(this.get(id)?.addresses ?? '[]', changes.addresses);
      }
      const changed = write(id, changes);
      if (changed && changes.phone !== undefined) {
        // Has to come after the write. Before it, `findByPhone` would still find this customer
        // under the old number and give the chats straight back to them.
        leaveFormerNumbers(changed, (phone) => this.findByPhone(phone) ?? this.register({ phone, name: UNNAMED }));
      }
      return changed;
    });
  }

  delete(id: number): void {
    transaction(() => {
      eraseCustomer(id);
      afterCommit(() => announce('customers:updated', { id }));
    });
  }

  block(request: CustomerBlock): Customer | undefined {
    const { id, reason } = readInput(customerBlock, request);
    return write(id, { blocked: true, blockReason: reason });
  }

  unblock(id: number): Customer | undefined {
    return write(id, { blocked: false, blockReason: null });
  }

  getOrders(customerId: number): CustomerOrder[] {
    const found = db
      .select()
      .from(orders)
      .where(eq(orders.customerId, customerId))
      .orderBy(desc(orderCreatedAt), desc(orders.id))
      .all();
    // Reads the items of all the customer's orders in one query instead of one query per order.
    // The map below then sorts them to their orders.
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

  /** Counts a customer's orders and spending anew, and stores the result with the customer. */
  recalculateStats(customerId: number): { totalOrders: number; totalSpent: number } {
    return transaction(() => {
      const stats = db
        .select({
          // A part payment of a table's bill is also a row in `orders`. It counts as money spent, but not as an order.
          totalOrders: sql<number>`count(*) FILTER (WHERE NOT ${orders.isBillPayment})`,
          totalSpent: sql<number>`coalesce(sum(${orders.total}) FILTER (WHERE ${orders.status} = 'delivered'), 0)`,
        })
        .from(orders)
        .where(eq(orders.customerId, customerId))
        .get();
      // A sum of floating-point prices can be slightly off, as 0.1 + 0.2 is, so it is rounded
      // before it is stored and returned.
      const figures = { totalOrders: stats?.totalOrders ?? 0, totalSpent: roundToCents(stats?.totalSpent ?? 0) };
      write(customerId, figures);
      return figures;
    });
  }
}

/**
 * Returns undefined, and announces nothing, if no customer has this id.
 */
function write(id: number, changes: Partial<Customer>): Customer | undefined {
  const changed = db.update(customers).set(changes).where(eq(customers.id, id)).returning().get();
  return changed && announceChange(changed);
}

function announceChange(customer: Customer): Customer {
  // Waits for the commit, so that a listener that reads the customer again finds the new data.
  afterCommit(() => announce('customers:updated', { id: customer.id }));
  return customer;
}

const countCustomers = (conditions: SQL | undefined): number =>
  db.select({ count: count() }).from(customers).where(conditions).get()?.count ?? 0;

/**
 * `vip` and `blocked` are compared with undefined because false is a filter too. The month is
 * padded since `strftime` gives two digits: 3 becomes '03'. An empty birthday gives null there and
 * matches no month.
 */
function conditionsOf({ search, vip, blocked, birthdayMonth }: CustomerListFilters): SQL | undefined {
  return and(
    search ? isFoundBy(search) : undefined,
    vip === undefined ? undefined : eq(customers.vip, vip),
    blocked === undefined ? undefined : eq(customers.blocked, blocked),
    birthdayMonth ? eq(sql`strftime('%m', ${customers.birthday})`, String(birthdayMonth).padStart(2, '0')) : undefined,
  );
}

function isFoundBy(search: string): SQL | undefined {
  const digits = searchedPhone(search);
  return or(mentions(customers.name, search), digits ? phoneMentions(customers.phone, digits) : undefined);
}

function takePhone(id: number, phone: string): void {
  const other = db
    .select()
    .from(customers)
    .where(and(isPhone(customers.phone, phone), ne(customers.id, id)))
    .get();
  if (!other) return;
  const order = db.select({ id: orders.id }).from(orders).where(eq(orders.customerId, other.id)).limit(1).get();
  // Such a record holds nothing but chats and may be absorbed. A blocked customer is excluded,
  // because deleting the record would also delete the block.
  const hasOnlyChats = isUnnamed(other) && !other.blocked && !order;
  if (!hasOnlyChats) throw new Refusal(`Este telefone já é do cliente ${other.name || phone}`);
  // The chats move before their former owner is deleted, so that none is left pointing to a
  // missing customer.
  db.update(conversations).set({ customerId: id }).where(eq(conversations.customerId, other.id)).run();
  db.delete(customers).where(eq(customers.id, other.id)).run();
}

export const customerService = new CustomerService();
