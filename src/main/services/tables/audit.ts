/*
 * Inserts one audit log row synchronously, so a caller's row is written before its next step.
 */
import { db } from '@main/db';
import { auditLogs } from '@shared/db/schema';

export function audit(
  action: 'bill_printed' | 'item_cancelled' | 'item_paid' | 'partial_payment',
  entry: { tableNumber: number | null; details: string; userName: string },
): void {
  db.insert(auditLogs)
    .values({ action, ...entry })
    .run();
}
