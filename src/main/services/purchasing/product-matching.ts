import { db } from '@main/db';
import { mentions } from '@main/db/conditions';
import type { MatchedNFeItem, NFeItem } from '@shared/channels/purchase';
import { products, productSuppliers, purchaseOrderItems, purchaseOrders } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { and, asc, desc, eq, exists, notExists, or, type SQL } from 'drizzle-orm';

/** The texts that invoices have in the barcode field if a product has no barcode. */
const NO_BARCODE = /^(SEM GTIN|0*)$/;

export const barcodeOf = ({ itemEan }: Pick<NFeItem, 'itemEan'>): string | null =>
  itemEan && !NO_BARCODE.test(itemEan) ? itemEan : null;

/**
 * Suggests products for an invoice's lines. `supplier` is undefined if the invoice lacks the supplier's tax number. A
 * supplier without `id` isn't stored yet.
 */
export const matchItems = (items: NFeItem[], supplier?: { id?: number }): MatchedNFeItem[] =>
  items.map((item) => {
    const others = items.filter(({ itemCode, itemName }) => itemCode !== item.itemCode || itemName !== item.itemName);
    // A code or name that several items of the invoice share can't identify a product, so `findSimilar` doesn't get it.
    const itemCode = others.some((other) => other.itemCode === item.itemCode) ? '' : item.itemCode;
    const itemName = others.some((other) => other.itemName === item.itemName) ? '' : item.itemName;
    const product =
      findLinked(item, supplier?.id, others) ??
      findSimilar({ ...item, itemCode, itemName }, supplier ? hasOwnCode : hasCode);
    return {
      ...item,
      productId: product?.id ?? null,
      productName: product?.name,
      matchStatus: product ? 'matched' : 'unmatched',
    };
  });

type Found = Pick<Product, 'id' | 'name'>;

function findLinked(item: NFeItem, supplierId: number | undefined, others: NFeItem[]): Found | undefined {
  if (!supplierId) return undefined;
  const { itemCode, itemName } = item;
  const { supplierProductCode, supplierProductName, updatedAt } = productSuppliers;
  const isOfCode = eq(supplierProductCode, itemCode ?? '');
  const isOfItem = or(eq(supplierProductName, itemName), isOfCode);
  const links = db
    .select({ id: products.id, name: products.name, itemName: supplierProductName, itemCode: supplierProductCode })
    .from(productSuppliers)
    .innerJoin(products, eq(products.id, productSuppliers.productId))
    .where(and(eq(productSuppliers.supplierId, supplierId), isOfItem, fitsBarcode(item)))
    .orderBy(desc(isOfCode), desc(updatedAt))
    .all();
  // The name counts more than the code, because some suppliers give an item another code on each invoice.
  const known = links.find((link) => link.itemName === itemName);
  if (known) {
    // If several items of this invoice have this name, the code must be the same as on the earlier invoice, too.
    const isAnother = known.itemCode !== itemCode && others.some((other) => other.itemName === itemName);
    return isAnother ? undefined : known;
  }
  const [link, ...more] = links;
  const isRenamed =
    itemCode &&
    more.length === 0 &&
    !others.some((other) => other.itemCode === itemCode || other.itemName === link?.itemName);
  return isRenamed ? link : undefined;
}

function fitsBarcode(item: NFeItem): SQL | undefined {
  const barcode = barcodeOf(item);
  if (!barcode) return undefined;
  const [owner, ...more] = db.select({ id: products.id }).from(products).where(eq(products.eanBarcode, barcode)).all();
  if (!owner || more.length > 0) return undefined;
  return or(eq(products.id, owner.id), exists(invoiceLinesWith(eq(purchaseOrderItems.itemEan, barcode))));
}

/** An SQL subquery that finds a product's lines on imported invoices. The query around it must read `products`. */
const invoiceLinesWith = (condition: SQL) =>
  db
    .select({ id: purchaseOrderItems.id })
    .from(purchaseOrderItems)
    .innerJoin(purchaseOrders, eq(purchaseOrders.id, purchaseOrderItems.purchaseOrderId))
    .where(and(eq(purchaseOrderItems.productId, products.id), condition, eq(purchaseOrders.source, 'nfe_import')));

const hasCode = (code: string) => eq(products.externalCode, code);

/**
 * Matches products whose code the restaurant set itself. A code copied from an invoice doesn't count, because suppliers
 * may use the same code differently.
 */
const hasOwnCode = (code: string) =>
  and(hasCode(code), notExists(invoiceLinesWith(eq(purchaseOrderItems.itemCode, code))));

function findSimilar(item: NFeItem, isOfCode: (code: string) => SQL | undefined): Found | undefined {
  const { itemCode, itemName } = item;
  const barcode = barcodeOf(item);
  const conditions = [
    barcode && eq(products.eanBarcode, barcode),
    itemCode && isOfCode(itemCode),
    itemName && eq(products.name, itemName),
    itemName && mentions(products.name, itemName),
  ];
  for (const condition of conditions) {
    const product = condition && findFirst(condition);
    if (product) return product;
  }
  return undefined;
}

const findFirst = (condition: SQL): Found | undefined =>
  db.select({ id: products.id, name: products.name }).from(products).where(condition).orderBy(asc(products.id)).get();
