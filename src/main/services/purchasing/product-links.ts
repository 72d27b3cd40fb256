/*
 * Keeps the links between products and suppliers, including the price last paid and which supplier
 * is preferred. Links are addressed by their pair of supplier and product, and saving one updates
 * the existing row or else inserts it. Receiving goods also saves links here, passing the order so
 * that its price can be withdrawn if the order is cancelled.
 */
import { db, transaction } from '@main/db';
import { byName } from '@main/db/conditions';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { SupplierChannels } from '@shared/channels/supplier';
import { products, productSuppliers, suppliers } from '@shared/db/schema';
import { productLink } from '@shared/schemas/purchasing';
import type { ProductSupplier, PurchaseOrder } from '@shared/types/records';
import { isOutdated } from '@shared/utils/stock';
import { and, asc, desc, eq, getTableColumns } from 'drizzle-orm';

type Link = Parameters<SupplierChannels['supplier:linkProduct']>[0];

const isBetween = ({ supplierId, productId }: Pick<Link, 'supplierId' | 'productId'>) =>
  and(eq(productSuppliers.supplierId, supplierId), eq(productSuppliers.productId, productId));

/** Links a product to a supplier, or changes their link. `order` is the purchase that the price comes from. */
export function linkProduct({ supplierId, productId, data }: Link, order?: PurchaseOrder): void {
  // `unitCost` is kept apart from the other fields, because it is stored only under the condition
  // in `isPriced`.
  const { unitCost, ...fields } = readInput(productLink, data ?? {});
  transaction(() => {
    if (!db.select({ id: suppliers.id }).from(suppliers).where(eq(suppliers.id, supplierId)).get()) {
      throw new Refusal('Fornecedor não encontrado');
    }
    if (!db.select({ id: products.id }).from(products).where(eq(products.id, productId)).get()) {
      throw new Refusal('Produto não encontrado');
    }
    // Clears the mark on all of the product's links first, so that only the link saved below ends
    // up preferred.
    if (fields.isPreferred) {
      db.update(productSuppliers).set({ isPreferred: false }).where(eq(productSuppliers.productId, productId)).run();
    }
    const isLink = isBetween({ supplierId, productId });
    const stored = db.select().from(productSuppliers).where(isLink).get();
    // The other fields are saved even if the price isn't, for example when `isOutdated` rules out
    // the order's invoice date.
    const isPriced = unitCost !== undefined && !isOutdated(order?.invoiceDate, stored?.costInvoiceDate);
    // Drizzle leaves undefined columns unchanged but writes null. Without an order, the stored
    // invoice date therefore stays, while `costOrderId` is emptied, so that cancelling an earlier
    // order won't replace this price.
    const price = { unitCost, costInvoiceDate: order?.invoiceDate || undefined, costOrderId: order?.id ?? null };
    const columns = { ...fields, ...(isPriced && price), updatedAt: new Date().toISOString() };
    const { changes } = db.update(productSuppliers).set(columns).where(isLink).run();
    if (changes > 0) return;
    // The zeros are only starting values for a new link, and values in `columns` replace them.
    db.insert(productSuppliers)
      .values({ supplierId, productId, minOrderQuantity: 0, leadTimeDays: 0, ...columns })
      .run();
  });
}

export function unlinkProduct(link: { supplierId: number; productId: number }): void {
  db.delete(productSuppliers).where(isBetween(link)).run();
}

export const suppliersOf = (productId: number): ReturnType<SupplierChannels['supplier:ofProduct']> =>
  db
    .select({ ...getTableColumns(productSuppliers), supplier: suppliers })
    .from(productSuppliers)
    .innerJoin(suppliers, eq(suppliers.id, productSuppliers.supplierId))
    .where(eq(productSuppliers.productId, productId))
    .orderBy(desc(productSuppliers.isPreferred), byName(suppliers.name))
    .all();

/**
 * If several links are marked as preferred, the one with the lowest id is returned.
 */
export const findPreferredLink = (productId: number): ProductSupplier | undefined =>
  db
    .select()
    .from(productSuppliers)
    .where(and(eq(productSuppliers.productId, productId), eq(productSuppliers.isPreferred, true)))
    .orderBy(asc(productSuppliers.id))
    .get();
