import { db } from '@main/db';
import { auditLogs } from '@shared/db/schema';

/** Who did what to a bill, for whoever looks into it later. */
export function audit(
  action: 'bill_printed' | 'item_cancelled' | 'item_paid' | 'partial_payment',
  entry: { tableNumber: number | null; details: string; userName: string },
): void {
  db.insert(auditLogs)
    .values({ action, ...entry })
    .run();
}
