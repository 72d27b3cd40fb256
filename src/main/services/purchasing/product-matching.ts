import { db } from '@main/db';
import { mentions } from '@main/db/conditions';
import type { MatchedNFeItem, NFeItem } from '@shared/channels/purchase';
import { products, productSuppliers } from '@shared/db/schema';
import { and, asc, desc, eq, notInArray, type SQL } from 'drizzle-orm';

/** What invoices write where a product has no barcode. */
const NO_BARCODE = 'SEM GTIN';

export const barcodeOf = ({ itemEan }: Pick<NFeItem, 'itemEan'>): string | null =>
  itemEan && itemEan !== NO_BARCODE ? itemEan : null;

/** Finds for each line of an invoice the product that it seems to be. A supplier without an id isn't known here yet. */
export const matchItems = (items: NFeItem[], supplier?: { id?: number }): MatchedNFeItem[] =>
  items.map((item) => {
    const { itemCode, itemName } = item;
    const isShared = items.some((other) => other.itemCode === itemCode && other.itemName !== itemName);
    const productId =
      findLinked(item, supplier?.id, isShared) ??
      findSimilar(isShared ? { ...item, itemCode: '' } : item, supplier ? hasOwnCode : hasCode);
    return { ...item, productId, matchStatus: productId ? 'matched' : 'unmatched' };
  });

/** What was chosen for the supplier's item the last time. Of several goods under one code, the name tells which. */
function findLinked(
  { itemCode, itemName }: NFeItem,
  supplierId: number | undefined,
  isShared: boolean,
): number | undefined {
  if (!itemCode || !supplierId) return undefined;
  const { productId, supplierProductCode, supplierProductName, updatedAt } = productSuppliers;
  const links = db
    .select({ productId, name: supplierProductName })
    .from(productSuppliers)
    .where(and(eq(productSuppliers.supplierId, supplierId), eq(supplierProductCode, itemCode)))
    .orderBy(desc(updatedAt))
    .all();
  return (links.length === 1 && !isShared ? links[0] : links.find(({ name }) => name === itemName))?.productId;
}

const hasCode = (code: string) => eq(products.externalCode, code);

/** A code that came with a supplier's invoice says nothing of anybody else's goods. */
const hasOwnCode = (code: string) =>
  and(
    hasCode(code),
    notInArray(
      products.id,
      db
        .select({ id: productSuppliers.productId })
        .from(productSuppliers)
        .where(eq(productSuppliers.supplierProductCode, code)),
    ),
  );

function findSimilar(item: NFeItem, isOfCode: (code: string) => SQL | undefined): number | null {
  const { itemCode, itemName } = item;
  const barcode = barcodeOf(item);
  const signs = [
    barcode && eq(products.eanBarcode, barcode),
    itemCode && isOfCode(itemCode),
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
