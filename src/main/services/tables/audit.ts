import { db } from '@main/db';
import { auditLogs } from '@shared/db/schema';

/** Records in the audit log who printed, paid or returned something of a table's bill. */
export function audit(
  action: 'bill_printed' | 'item_cancelled' | 'item_paid' | 'partial_payment',
  entry: { tableNumber: number | null; details: string; userName: string },
): void {
  db.insert(auditLogs)
    .values({ action, ...entry })
    .run();
}
