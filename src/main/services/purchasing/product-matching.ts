import { db } from '@main/db';
import { mentions } from '@main/db/conditions';
import type { MatchedNFeItem, NFeItem } from '@shared/channels/purchase';
import { products, productSuppliers, purchaseOrderItems, purchaseOrders } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { and, asc, desc, eq, notExists, or, type SQL } from 'drizzle-orm';

/** What invoices write where a product has no barcode. */
const NO_BARCODE = /^(SEM GTIN|0*)$/;

export const barcodeOf = ({ itemEan }: Pick<NFeItem, 'itemEan'>): string | null =>
  itemEan && !NO_BARCODE.test(itemEan) ? itemEan : null;

/** Finds for each line of an invoice the product that it seems to be. A supplier without an id isn't known here yet. */
export const matchItems = (items: NFeItem[], supplier?: { id?: number }): MatchedNFeItem[] =>
  items.map((item) => {
    const { itemCode, itemName } = item;
    const others = items.filter((other) => other.itemName !== itemName);
    const isShared = others.some((other) => other.itemCode === itemCode);
    const product =
      findLinked(item, supplier?.id, others) ??
      findSimilar(isShared ? { ...item, itemCode: '' } : item, supplier ? hasOwnCode : hasCode);
    return {
      ...item,
      productId: product?.id ?? null,
      productName: product?.name,
      matchStatus: product ? 'matched' : 'unmatched',
    };
  });

type Found = Pick<Product, 'id' | 'name'>;

/**
 * What was chosen for the supplier's item the last time. Its name comes before its code, as some number the lines of each
 * invoice afresh: the code only tells goods of one name apart, and knows what has a new one.
 */
function findLinked(
  { itemCode, itemName }: NFeItem,
  supplierId: number | undefined,
  others: NFeItem[],
): Found | undefined {
  if (!supplierId) return undefined;
  const { supplierProductCode, supplierProductName, updatedAt } = productSuppliers;
  const isOfCode = eq(supplierProductCode, itemCode ?? '');
  const links = db
    .select({ id: products.id, name: products.name, itemName: supplierProductName })
    .from(productSuppliers)
    .innerJoin(products, eq(products.id, productSuppliers.productId))
    .where(and(eq(productSuppliers.supplierId, supplierId), or(eq(supplierProductName, itemName), isOfCode)))
    .orderBy(desc(isOfCode), desc(updatedAt))
    .all();
  const [link, ...more] = links;
  const isRenamed =
    itemCode &&
    more.length === 0 &&
    !others.some((other) => other.itemCode === itemCode || other.itemName === link?.itemName);
  return links.find((each) => each.itemName === itemName) ?? (isRenamed ? link : undefined);
}

const hasCode = (code: string) => eq(products.externalCode, code);

/** A code that came with a supplier's invoice says nothing of anybody else's goods. */
const hasOwnCode = (code: string) =>
  and(
    hasCode(code),
    notExists(
      db
        .select({ id: purchaseOrderItems.id })
        .from(purchaseOrderItems)
        .innerJoin(purchaseOrders, eq(purchaseOrders.id, purchaseOrderItems.purchaseOrderId))
        .where(
          and(
            eq(purchaseOrderItems.productId, products.id),
            eq(purchaseOrderItems.itemCode, code),
            eq(purchaseOrders.source, 'nfe_import'),
          ),
        ),
    ),
  );

function findSimilar(item: NFeItem, isOfCode: (code: string) => SQL | undefined): Found | undefined {
  const { itemCode, itemName } = item;
  const barcode = barcodeOf(item);
  const signs = [
    barcode && eq(products.eanBarcode, barcode),
    itemCode && isOfCode(itemCode),
    itemName && eq(products.name, itemName),
    itemName && mentions(products.name, itemName),
  ];
  for (const sign of signs) {
    const product = sign && findFirst(sign);
    if (product) return product;
  }
  return undefined;
}

const findFirst = (sign: SQL): Found | undefined =>
  db.select({ id: products.id, name: products.name }).from(products).where(sign).orderBy(asc(products.id)).get();
