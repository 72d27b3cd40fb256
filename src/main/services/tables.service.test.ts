import { db } from '@main/db';
import { orders, tables } from '@shared/db/schema';
import { freshDatabase } from '@tests/support/database';
import { expect, test } from 'vitest';

import { tablesService } from './tables.service';

test('a table is occupied as long as something on it is unpaid, whatever is stored', async () => {
  await freshDatabase();
  db.insert(tables)
    .values([{ number: 1 }, { number: 2, status: 'occupied' }, { number: 3, status: 'reserved' }])
    .run();
  const order = { source: 'counter', orderType: 'table', tableNumber: 1 } as const;
  db.insert(orders)
    .values([
      { ...order, status: 'delivered', total: 10.1, createdAt: '2026-12-25 18:00:00' },
      { ...order, status: 'new', total: 20.2, createdAt: '2026-12-25 18:30:00' },
      { ...order, status: 'cancelled', total: 99 },
      { ...order, status: 'delivered', total: 99, tableNumber: 2, paymentStatus: 'paid' },
    ])
    .run();

  expect(tablesService.list()).toMatchObject([
    { number: 1, status: 'occupied', activeOrderCount: 2, totalAmount: 30.3, occupiedSince: '2026-12-25 18:00:00' },
    { number: 2, status: 'available', activeOrderCount: 0, totalAmount: 0, occupiedSince: null },
    { number: 3, status: 'reserved' },
  ]);
});
