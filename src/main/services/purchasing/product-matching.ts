import { db } from '@main/db';
import { mentions } from '@main/db/conditions';
import type { MatchedNFeItem, NFeItem } from '@shared/channels/purchase';
import { products, productSuppliers, purchaseOrderItems, purchaseOrders } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { and, asc, desc, eq, exists, notExists, or, type SQL } from 'drizzle-orm';

/** What invoices write where a product has no barcode. */
const NO_BARCODE = /^(SEM GTIN|0*)$/;

export const barcodeOf = ({ itemEan }: Pick<NFeItem, 'itemEan'>): string | null =>
  itemEan && !NO_BARCODE.test(itemEan) ? itemEan : null;

/**
 * Finds for each line of an invoice the product that it seems to be. What two lines for different goods share says
 * nothing of either. A supplier without an id isn't known here yet.
 */
export const matchItems = (items: NFeItem[], supplier?: { id?: number }): MatchedNFeItem[] =>
  items.map((item) => {
    const others = items.filter(({ itemCode, itemName }) => itemCode !== item.itemCode || itemName !== item.itemName);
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

/**
 * What was chosen for the supplier's item the last time. Its name comes before its code, as some number the lines of each
 * invoice afresh: the code only tells goods of one name apart, and knows what has a new one.
 */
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
  const known = links.find((link) => link.itemName === itemName);
  if (known) {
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

/** The barcode of another product says more than name and code, unless somebody has chosen this one for it before. */
function fitsBarcode(item: NFeItem): SQL | undefined {
  const barcode = barcodeOf(item);
  if (!barcode) return undefined;
  const [owner, ...more] = db.select({ id: products.id }).from(products).where(eq(products.eanBarcode, barcode)).all();
  if (!owner || more.length > 0) return undefined;
  return or(eq(products.id, owner.id), exists(cameWith(eq(purchaseOrderItems.itemEan, barcode))));
}

/** A product's lines on suppliers' invoices that bear this sign. */
const cameWith = (sign: SQL) =>
  db
    .select({ id: purchaseOrderItems.id })
    .from(purchaseOrderItems)
    .innerJoin(purchaseOrders, eq(purchaseOrders.id, purchaseOrderItems.purchaseOrderId))
    .where(and(eq(purchaseOrderItems.productId, products.id), sign, eq(purchaseOrders.source, 'nfe_import')));

const hasCode = (code: string) => eq(products.externalCode, code);

/** A code that came with a supplier's invoice says nothing of anybody else's goods. */
const hasOwnCode = (code: string) => and(hasCode(code), notExists(cameWith(eq(purchaseOrderItems.itemCode, code))));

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
