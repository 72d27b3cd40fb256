/*
 * Turns a supplier's invoice XML into a purchase order in two steps that both parse the same text.
 * The first step returns the lines with suggested products and writes nothing; the second takes
 * the staff's choices and does its lookups and writes inside one transaction. Both look for an
 * earlier import of the invoice first, and the result decides the path: create an order, replace
 * the old one, link its leftover lines, or refuse. Choices point to lines by position, so both
 * steps must work on the same list in the same order.
 */
import { db, transaction } from '@main/db';
import { refuseBrokenLink, Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { NFeItem, ParsedNFe } from '@shared/channels/purchase';
import { products, purchaseOrderItems, purchaseOrders } from '@shared/db/schema';
import { type InvoiceMatch, invoiceMatches } from '@shared/schemas/purchasing';
import type { PurchaseOrder, PurchaseOrderItem } from '@shared/types/records';
import { and, desc, eq } from 'drizzle-orm';
import type { z } from 'zod';

import { findOwner } from '../menu/codes';
import { placeIn } from '../menu/places';
import { supplierService } from '../supplier.service';
import { type Invoice, readInvoice } from './invoice-reader';
import { changeOrder, getOrder, requireOrder } from './orders';
import { costPerStockUnit } from './prices';
import { barcodeOf, matchItems } from './product-matching';

type Match = z.output<typeof invoiceMatches>[number];

/** Reads an invoice and suggests products for its lines. Nothing is stored yet. */
export function readForImport(xmlString: string): ParsedNFe {
  const invoice = readInvoice(xmlString);
  const supplierId = supplierService.findByTaxNumber(invoice.supplier.cnpj)?.id;
  // If an earlier order already has goods in stock, only its lines without a product are offered,
  // and `itemIndex` then counts within that shorter list.
  const { earlier, linesWithoutProduct } = findEarlier(invoice, supplierId);
  const items = matchItems(
    linesWithoutProduct ?? invoice.items,
    invoice.supplier.cnpj ? { id: supplierId } : undefined,
  );
  return { ...invoice, items, xmlString, earlierOrderId: earlier?.id };
}

/** Imports an invoice as a purchase order. `matches` are the products that staff have chosen for its lines. */
export function importInvoice(xmlString: string, matches: InvoiceMatch[] = []): PurchaseOrder {
  const { items, financials, supplier, ...invoice } = readInvoice(xmlString);
  const choices = readInput(invoiceMatches, matches);
  return transaction(() => {
    const known = supplierService.findByTaxNumber(supplier.cnpj);
    const { earlier, linesWithoutProduct } = findEarlier(invoice, known?.id);
    // The list may have shrunk since the file was opened. With three lines shown and one left, a
    // choice for index 2 is refused, because 2 >= 1.
    if (choices.some(({ itemIndex }) => itemIndex >= (linesWithoutProduct ?? items).length)) {
      throw new Refusal('Esta nota mudou em outra tela. Abra o arquivo de novo.');
    }
    // An invoice without a tax number gets no supplier, and its products are then not linked to
    // one either.
    const supplierId = known?.id ?? (supplier.cnpj ? supplierService.create(supplier).id : null);
    // Shared by all lines of this import, so that a repeated item creates its product only once.
    const newProducts = new Map<string, number>();
    const chooseProduct = (order: PurchaseOrder, item: NFeItem, index: number): number | null => {
      const choice = choices.find(({ itemIndex }) => itemIndex === index);
      const productId = choice ? productFor(item, choice, newProducts) : null;
      if (productId && supplierId) linkItem(supplierId, productId, item, order);
      return productId;
    };

    if (earlier && linesWithoutProduct) {
      // The filter also does the work: it links each line that has a product and keeps it, so an
      // empty result means that nothing was linked.
      const linked = linesWithoutProduct.filter((line, index) => {
        const productId = chooseProduct(earlier, line, index);
        if (productId) linkLine(line, productId);
        return productId;
      });
      if (linked.length === 0)
        throw new Refusal('Nenhum item foi vinculado ao estoque. Escolha o produto de pelo menos um item.');
      return requireOrder(earlier.id);
    }
    // No goods of the earlier import are in the stock, so the new order replaces the old one.
    if (earlier) changeOrder(earlier.id, { status: 'cancelled' });
    const order = db
      .insert(purchaseOrders)
      .values({ ...invoice, ...financials, supplierId, source: 'nfe_import', invoiceXml: xmlString })
      .returning()
      .get();
    // Lines without a product are stored too, as 'unmatched', so a later import of the same
    // invoice can still link them.
    items.forEach((item, index) => {
      const productId = chooseProduct(order, item, index);
      db.insert(purchaseOrderItems)
        .values({
          ...item,
          unit: item.unit || 'un',
          purchaseOrderId: order.id,
          productId,
          matchStatus: productId ? 'matched' : 'unmatched',
        })
        .run();
    });
    return order;
  });
}

interface EarlierImport {
  /** The purchase order that an earlier import of the same invoice created. Undefined if the invoice is new. */
  earlier?: PurchaseOrder;
  /**
   * Set only if goods of the earlier order are in stock, and then never empty. If it is undefined,
   * the earlier order can be replaced.
   */
  linesWithoutProduct?: PurchaseOrderItem[];
}

/**
 * Finds the newest order for the same invoice. Throws if that order has goods in stock and is
 * cancelled or has no line left to link.
 */
function findEarlier(
  { invoiceKey, invoiceNumber, invoiceSeries }: Pick<Invoice, 'invoiceKey' | 'invoiceNumber' | 'invoiceSeries'>,
  issuer = 0,
): EarlierImport {
  // Without a key, supplier, number and series together identify the invoice. An unknown supplier
  // is searched as 0, which does not match orders whose supplier is null.
  const isSame = invoiceKey
    ? eq(purchaseOrders.invoiceKey, invoiceKey)
    : and(
        eq(purchaseOrders.supplierId, issuer),
        eq(purchaseOrders.invoiceNumber, invoiceNumber),
        eq(purchaseOrders.invoiceSeries, invoiceSeries),
      );
  const earlier = db.select().from(purchaseOrders).where(isSame).orderBy(desc(purchaseOrders.id)).get();
  if (!earlier) return {};
  const lines = getOrder(earlier.id).items;
  // A received quantity counts only on a line with a product. An order with 5 received on a line
  // without one is therefore not in stock and can be replaced.
  const isInStock = lines.some(({ productId, quantityReceived }) => productId && quantityReceived > 0);
  if (!isInStock) return { earlier };
  const linesWithoutProduct = lines.filter(({ productId }) => !productId);
  const isFinished = linesWithoutProduct.length === 0 || earlier.status === 'cancelled';
  if (isFinished) throw new Refusal(`Esta nota fiscal já foi importada: é o pedido #${earlier.id}.`);
  return { earlier, linesWithoutProduct };
}

/**
 * Sets the received quantity back to 0, because what was counted before had no product to go to,
 * and reopens the order as 'partial'.
 */
function linkLine({ id, purchaseOrderId }: PurchaseOrderItem, productId: number): void {
  db.update(purchaseOrderItems)
    .set({ productId, matchStatus: 'matched', quantityReceived: 0 })
    .where(eq(purchaseOrderItems.id, id))
    .run();
  changeOrder(purchaseOrderId, { status: 'partial' });
}

function linkItem(supplierId: number, productId: number, item: NFeItem, order: PurchaseOrder): void {
  const { itemCode: supplierProductCode, itemName: supplierProductName } = item;
  const product = db.select().from(products).where(eq(products.id, productId)).get();
  // The invoice price is converted to the product's own stock unit. If the product is not found,
  // the cost stays undefined.
  const unitCost = product && costPerStockUnit(product.stockUnit, item);
  const data = { supplierProductCode, supplierProductName, unitCost };
  supplierService.linkProduct({ supplierId, productId, data }, order);
}

/**
 * An existing product wins over a new one. Null leaves the line without a product.
 */
function productFor(item: NFeItem, { productId, createNew, newProductData }: Match, created: Map<string, number>) {
  if (productId) return productId;
  if (!createNew || !newProductData) return null;
  // Code and name must both agree: two lines "10 Arroz" share one product, made from the first
  // line's data, while "10 Feijão" gets its own. A line without a code is not remembered, so it
  // always creates a product.
  const key = item.itemCode ? `${item.itemCode} ${item.itemName}` : '';
  const id = created.get(key) ?? createProduct(item, newProductData);
  if (key) created.set(key, id);
  return id;
}

function createProduct(item: NFeItem, { name, ...columns }: NonNullable<Match['newProductData']>): number {
  // The unit must be settled before the cost, which is expressed per stock unit and starts both
  // the cost price and the average.
  const stockUnit = columns.stockUnit || item.unit || 'un';
  const cost = costPerStockUnit(stockUnit, item);
  return refuseBrokenLink('Esta categoria não existe mais. Escolha outra.', () =>
    db
      .insert(products)
      .values({
        ...columns,
        name: name || item.itemName,
        stockUnit,
        // New products for sale start as unavailable, because staff must set their price first. Ingredients are
        // available at once.
        available: columns.productType === 'ingredient',
        sortOrder: placeIn(columns.categoryId),
        manageStock: true,
        costPrice: cost,
        avgCostPrice: cost,
        eanBarcode: barcodeOf(item),
        // Codes are unique among products for sale. If another one has this code, the new product gets none.
        externalCode:
          columns.productType !== 'ingredient' && findOwner(item.itemCode ?? '') ? null : item.itemCode || null,
        ncmCode: item.itemNcm || null,
      })
      .returning({ id: products.id })
      .get(),
  ).id;
}
