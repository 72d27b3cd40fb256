import { db } from '@main/db';
import { mentions } from '@main/db/conditions';
import type { MatchedNFeItem, NFeItem } from '@shared/channels/purchase';
import { products, productSuppliers } from '@shared/db/schema';
import { and, asc, desc, eq, type SQL } from 'drizzle-orm';

/** What invoices write where a product has no barcode. */
const NO_BARCODE = 'SEM GTIN';

export const barcodeOf = ({ itemEan }: Pick<NFeItem, 'itemEan'>): string | null =>
  itemEan && itemEan !== NO_BARCODE ? itemEan : null;

/** Finds for each line of an invoice the product that it seems to be. */
export const matchItems = (items: NFeItem[], supplierId?: number): MatchedNFeItem[] =>
  items.map((item) => {
    const productId = findLinked(item, supplierId) ?? findSimilar(item);
    return { ...item, productId, matchStatus: productId ? 'matched' : 'unmatched' };
  });

/** What was chosen for the supplier's item the last time. */
function findLinked({ itemCode }: NFeItem, supplierId: number | undefined): number | undefined {
  if (!itemCode || !supplierId) return undefined;
  const { productId, supplierProductCode, updatedAt } = productSuppliers;
  return db
    .select({ productId })
    .from(productSuppliers)
    .where(and(eq(productSuppliers.supplierId, supplierId), eq(supplierProductCode, itemCode)))
    .orderBy(desc(updatedAt))
    .get()?.productId;
}

function findSimilar(item: NFeItem): number | null {
  const { itemCode, itemName } = item;
  const barcode = barcodeOf(item);
  const signs = [
    barcode && eq(products.eanBarcode, barcode),
    itemCode && eq(products.externalCode, itemCode),
    itemName && eq(products.name, itemName),
    itemName && mentions(products.name, itemName),
  ];
  for (const sign of signs) {
    const id = sign && findFirst(sign);
    if (id) return id;
  }
  return null;
}

const findFirst = (sign: SQL): number | undefined =>
  db.select({ id: products.id }).from(products).where(sign).orderBy(asc(products.id)).get()?.id;
