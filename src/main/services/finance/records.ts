/*
 * Creates, changes and deletes stored financial records and reads the orders behind a payout.
 * Entries that `getEntries` derives from the register or from orders have string ids: changes to
 * them are refused, and their list of payout lines is empty. A change or deletion that matches no
 * row is refused too, so the caller learns that the record is gone.
 */
import { db } from '@main/db';
import { once } from '@main/db/once';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { FinancialEntry, PayoutLine, RecordInput } from '@shared/channels/financial';
import { financialRecordItems, financialRecords, orders } from '@shared/db/schema';
import { newRecord, recordChange } from '@shared/schemas/finance';
import { asc, eq } from 'drizzle-orm';

const DERIVED = 'Este lançamento vem do caixa ou de um pedido e só pode ser alterado no caixa ou no pedido.';
const MISSING = 'Lançamento não encontrado. Atualize a tela.';

export function upsertRecord({ id, requestId, ...record }: RecordInput): void {
  if (id === undefined) {
    const { amount = 0, netAmount = amount, ...fields } = readInput(newRecord, record);
    once(requestId, () => {
      db.insert(financialRecords)
        .values({ ...fields, amount, netAmount })
        .run();
    });
    return;
  }
  // Unlike for a new record, a missing amount gets no default here. Drizzle leaves undefined
  // fields out of the update, so a change of status alone keeps both amounts. A new amount of 80
  // without a net amount sets both to 80.
  const { amount, netAmount = amount, ...fields } = readInput(recordChange, record);
  const { changes } = db
    .update(financialRecords)
    .set({ ...fields, amount, netAmount, updatedAt: new Date().toISOString() })
    .where(eq(financialRecords.id, storedId(id)))
    .run();
  if (changes === 0) throw new Refusal(MISSING);
}

/** Deletes a record. If it is a payout, the foreign key also deletes the payout's lines. */
export function deleteRecord(id: FinancialEntry['id']): void {
  const { changes } = db
    .delete(financialRecords)
    .where(eq(financialRecords.id, storedId(id)))
    .run();
  if (changes === 0) throw new Refusal(MISSING);
}

function storedId(id: FinancialEntry['id']): number {
  if (typeof id === 'string') throw new Refusal(DERIVED);
  return id;
}

/** The orders in a payout. Empty for all other records. */
export function getRecordItems(recordId: FinancialEntry['id']): PayoutLine[] {
  if (typeof recordId === 'string') return [];
  return db
    .select({
      item: financialRecordItems,
      orderExternalId: orders.externalId,
      orderCustomerName: orders.externalCustomerName,
    })
    .from(financialRecordItems)
    .leftJoin(orders, eq(orders.id, financialRecordItems.orderId))
    .where(eq(financialRecordItems.recordId, recordId))
    .orderBy(asc(financialRecordItems.id))
    .all();
}
