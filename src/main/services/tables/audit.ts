import { db } from '@main/db';
import { auditLogs } from '@shared/db/schema';

/** Records in the audit log who printed a table's bill, took a payment or returned an item. */
export function audit(
  action: 'bill_printed' | 'item_cancelled' | 'item_paid' | 'partial_payment',
  entry: { tableNumber: number | null; details: string; userName: string },
): void {
  db.insert(auditLogs)
    .values({ action, ...entry })
    .run();
}
