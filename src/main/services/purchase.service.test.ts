/*
 * Tests purchasing from the order to the stock, with the real services on a fresh database. The
 * first group creates orders by hand and receives, converts, edits and cancels them; the last one
 * starts from a supplier's XML invoice, where `importNFeXml` only shows a preview and
 * `createFromNFe` stores an order. In between are tests of the supplier list and of the link
 * between a supplier and a product, which holds the price that both groups rely on. The tests
 * share only the helpers and `categoryId`, so they can run in any order.
 */
import { db } from '@main/db';
import { categories, products, purchaseOrders, stockMovements, suppliers } from '@shared/db/schema';
import type { NewPurchase } from '@shared/schemas/purchasing';
import { pendingQuantity } from '@shared/utils/stock';
import { freshDatabase } from '@tests/support/database';
import { invoiceXml } from '@tests/support/invoice';
import { eq } from 'drizzle-orm';
import { beforeEach, describe, expect, test } from 'vitest';

import { menuService } from './menu.service';
import { purchaseService } from './purchase.service';
import { stockService } from './stock.service';
import { supplierService } from './supplier.service';

let categoryId: number;

// Each test starts without products, so ids begin at 1 again. Some invoice tests below expect
// exactly the ids 1, 2 and 3.
beforeEach(async () => {
  await freshDatabase();
  categoryId = db.insert(categories).values({ name: 'Despensa' }).returning().get().id;
});

/**
 * By default an ingredient that is counted in kilograms and has stock control, so that received
 * goods change its quantity. `fields` comes last and can override each of these values.
 */
const addProduct = (name: string, fields: Partial<typeof products.$inferInsert> = {}): number =>
  db
    .insert(products)
    .values({ name, categoryId, price: 0, productType: 'ingredient', manageStock: true, stockUnit: 'kg', ...fields })
    .returning()
    .get().id;
const read = (id: number) => db.select().from(products).where(eq(products.id, id)).get()!;
const addSupplier = (name: string, cnpj?: string) => supplierService.create({ name, cnpj }).id;

describe('purchase orders', () => {
  const buy = (items: NewPurchase['items']) => purchaseService.create({ items }).id;
  const rice = { itemName: 'Arroz', quantityOrdered: 10, unitCost: 3.5 };
  // Reads the order's lines at the moment of the call and gives each of them the same quantity and
  // cost. Tests of outdated screens depend on whether they call this before or after a change.
  const arrival = (order: number, quantityReceived: number, unitCost = 3.5, requestId?: string) => ({
    id: order,
    items: purchaseService.get(order).items.map(({ id }) => ({ id, quantityReceived, unitCost })),
    requestId,
  });

  test('if staff press the button for received goods twice, the goods are added to the stock only once', () => {
    const productId = addProduct('Arroz');
    const order = buy([{ ...rice, productId }]);
    // Built once, so both presses send the same request id. The quantity limit alone wouldn't
    // catch the repetition: 5 and 5 are exactly the 10 units ordered.
    const request = arrival(order, 5, 3.5, 'entrega-1');
    for (let press = 0; press < 2; press++) {
      expect(purchaseService.receiveOrder(request)).toMatchObject({
        status: 'partial',
        items: [{ quantityReceived: 5 }],
      });
    }
    expect(read(productId).stockQuantity).toBe(5);
  });

  test('a purchase order that arrives in two deliveries is complete after the second, and each is booked at its own cost', () => {
    const productId = addProduct('Arroz');
    const order = buy([{ ...rice, productId }]);
    expect(purchaseService.receiveOrder(arrival(order, 6), 'Ana')).toMatchObject({
      status: 'partial',
      receivedBy: 'Ana',
      items: [{ quantityReceived: 6, totalCost: 21 }],
    });
    // The line's total applies the newest cost to all ten units: 10 × 4.123456 = 41.23456, rounded
    // to 41.23. The unit cost itself keeps all its decimals.
    expect(purchaseService.receiveOrder(arrival(order, 4, 4.123456))).toMatchObject({
      status: 'received',
      items: [{ quantityReceived: 10, unitCost: 4.123456, totalCost: 41.23 }],
    });
    expect(read(productId).stockQuantity).toBe(10);
    // The average weighs each delivery by its own cost: 21 for the first six and 16.493824 for the
    // other four, divided by 10, is 3.7493824.
    expect(read(productId).avgCostPrice).toBeCloseTo((6 * 3.5 + 4 * 4.123456) / 10, 10);
    // Each delivery leaves its own stock movement, so the first one keeps the name of the person
    // who received it.
    expect(db.select().from(stockMovements).all()).toMatchObject([
      { type: 'purchase', quantity: 6, purchaseOrderId: order, createdBy: 'Ana' },
      { type: 'purchase', quantity: 4 },
    ]);
  });

  test('staff can’t record a supplier’s delivery if they enter no received goods', () => {
    expect(() => purchaseService.receiveOrder(arrival(buy([rice]), 0))).toThrow('Informe o que chegou');
  });

  test('staff can’t record more goods as received than were ordered', () => {
    const order = buy([rice]);
    purchaseService.receiveOrder(arrival(order, 6));
    // A second screen was opened before the first 6 units were booked, so it still offers to receive all 10.
    expect(() => purchaseService.receiveOrder(arrival(order, 10))).toThrow(
      'Arroz: parte já foi recebida em outra tela; faltam só 4 un',
    );
    purchaseService.receiveOrder(arrival(order, 4));
    // A completed order is recognised before the quantities are checked. Otherwise the 0 would
    // lead to the message that asks what arrived.
    expect(() => purchaseService.receiveOrder(arrival(order, 0))).toThrow('já foi recebido completamente');
  });

  test('staff can convert boxes on a purchase order to bottles, even after other goods of that order have arrived', () => {
    const [grain, beer] = [addProduct('Arroz'), addProduct('Cerveja', { stockUnit: 'un' })];
    const id = buy([
      { ...rice, productId: grain },
      { productId: beer, itemName: 'Cerveja', unit: 'CX', quantityOrdered: 2, unitCost: 54 },
    ]);
    const [first, boxes] = purchaseService.get(id).items;
    // Receiving the rice first makes the order partly received. The boxes are still untouched, so
    // their line can be converted.
    purchaseService.receiveOrder({ id, items: [{ id: first!.id, quantityReceived: 10, unitCost: 3.5 }] });
    // Two boxes of 12 become 24 bottles, and 54 per box becomes 4.50 per bottle. These are the
    // numbers that the next step receives.
    purchaseService.convertLine({ id, lineId: boxes!.id, perUnit: 12 });
    purchaseService.receiveOrder({ id, items: [{ id: boxes!.id, quantityReceived: 24, unitCost: 4.5 }] });
    expect(read(beer)).toMatchObject({ stockQuantity: 24, avgCostPrice: 4.5 });
    // With both lines received the order is closed. Another conversion would turn 24 booked
    // bottles into 288.
    expect(() => purchaseService.convertLine({ id, lineId: boxes!.id, perUnit: 12 })).toThrow('já foi encerrado');
  });

  test('if goods arrive at a new price, the purchase order’s total and the next suggested order use that price', () => {
    const [beer, gift] = [addProduct('Cerveja'), addProduct('Copo', { stockQuantity: 1, avgCostPrice: 8 })];
    const supplierId = addSupplier('Atacado');
    // Both products need a preferred supplier, because suggestions are turned into orders by
    // supplier. The price of 54 is the one that the delivery must replace.
    for (const productId of [beer, gift]) {
      supplierService.linkProduct({ supplierId, productId, data: { unitCost: 54, isPreferred: true } });
    }
    const lines = [beer, gift].map((productId) => ({
      productId,
      itemName: 'Bebida',
      quantityOrdered: 10,
      unitCost: 54,
    }));
    // Two lines of 10 × 54 make 1080, and shipping adds 5.
    const { id } = purchaseService.create({ supplierId, items: lines, shippingCost: 5, totalCost: 1085 });
    const [first, free] = purchaseService.get(id).items;
    const receive = (quantityReceived: number, unitCost: number) =>
      purchaseService.receiveOrder({ id, items: [{ id: first!.id, quantityReceived, unitCost }] });
    purchaseService.receiveOrder({ id, items: [{ id: free!.id, quantityReceived: 10, unitCost: 0 }] });
    // One glass worth 8 was in stock and ten arrived free of charge, so eleven glasses are worth 8
    // together. A cost of 0 therefore counts as a real price and isn't skipped as if it were
    // missing.
    expect(read(gift).avgCostPrice).toBeCloseTo(8 / 11, 9);
    receive(6, 4);
    // The order's total adds what each delivery cost: 24 for the first six, 20 for the other four,
    // 0 for the free glasses and 5 for shipping, which makes 49.
    expect(receive(4, 5)).toMatchObject({ status: 'received', totalCost: 6 * 4 + 4 * 5 + 5 });
    // Two units at the latest price of 5 make 10. With the old price of 54 the order would cost
    // 108.
    expect(purchaseService.generateFromSuggestions([{ productId: beer, quantity: 2 }])).toMatchObject([
      { totalCost: 10 },
    ]);
  });

  test('if a product’s stock unit changes, its purchase orders are converted to the new unit', () => {
    const productId = addProduct('Arroz');
    const order = buy([{ ...rice, productId, unit: 'KG' }]);
    purchaseService.receiveOrder(arrival(order, 4));
    menuService.updateProduct({ id: productId, stockUnit: 'g' });
    // After the change, the 10 kg ordered are 10,000 g, of which 4,000 g have arrived. The other
    // 6,000 g at 0.0035 cost the same per kilogram as before, 3.50, so the average cost doesn't
    // move.
    purchaseService.receiveOrder(arrival(order, 6000, 0.0035));
    expect(read(productId)).toMatchObject({ stockQuantity: 10_000, avgCostPrice: 0.0035 });
    expect(purchaseService.get(order)).toMatchObject({ status: 'received', items: [{ totalCost: 35, unit: 'g' }] });
  });

  test('staff can’t record goods as received on a screen that still shows the product’s old stock unit', () => {
    const productId = addProduct('Arroz');
    const order = buy([{ ...rice, productId, unit: 'KG' }]);
    // The time is read before the unit changes, as on a screen that was left open. Without this
    // check, the 10 that staff mean as kilograms would be booked as 10 g.
    const { updatedAt } = purchaseService.get(order);
    menuService.updateProduct({ id: productId, stockUnit: 'g' });
    expect(() => purchaseService.receiveOrder({ ...arrival(order, 10), updatedAt })).toThrow('mudou em outra tela');
  });

  test('a delivery isn’t added to the stock if staff enter more units of a product than they ordered', () => {
    const productId = addProduct('Arroz');
    const order = buy([{ ...rice, productId }, rice]);
    const [known, other] = purchaseService.get(order).items;
    // The first line is valid and the second has one unit too many. The valid line comes first, so
    // the test also shows that nothing of it remains once the second is refused.
    const items = [
      { id: known!.id, quantityReceived: 10, unitCost: 1 },
      { id: other!.id, quantityReceived: 11, unitCost: 1 },
    ];
    expect(() => purchaseService.receiveOrder({ id: order, items, requestId: 'entrega-1' })).toThrow('faltam só');
    expect(read(productId)).toMatchObject({ stockQuantity: 0, avgCostPrice: 0 });
    expect(purchaseService.get(order)).toMatchObject({ status: 'draft', items: [{ quantityReceived: 0 }, {}] });

    // A refused request doesn't count as handled, so the corrected one may have the same id.
    items[1]!.quantityReceived = 10;
    expect(purchaseService.receiveOrder({ id: order, items, requestId: 'entrega-1' }).status).toBe('received');
    expect(read(productId).stockQuantity).toBe(10);
  });

  test('the lines of a draft purchase order can be changed, added and removed', () => {
    const order = buy([rice, { ...rice, itemName: 'Feijão' }]);
    const [, beans] = purchaseService.get(order).items;
    // An entry with an id changes that line, an entry without one is added, and a line that is
    // missing from the list is removed. So the rice disappears and the beans keep their id.
    const { items } = purchaseService.update(order, {
      notes: 'Ligar antes',
      items: [
        { ...rice, itemName: 'Milho' },
        { ...beans!, quantityOrdered: 2.5 },
      ],
    });
    // The totals are calculated again from the new quantities: 2.5 × 3.5 = 8.75 for the beans and
    // 10 × 3.5 = 35 for the corn.
    expect(items).toMatchObject([
      { id: beans!.id, itemName: 'Feijão', totalCost: 8.75 },
      { itemName: 'Milho', totalCost: 35 },
    ]);
  });

  test('a cancelled purchase order can’t be edited, and its goods can’t be recorded as received', () => {
    const order = buy([rice]);
    purchaseService.cancel(order);
    expect(() => purchaseService.receiveOrder(arrival(order, 1))).toThrow('Não é possível receber um pedido cancelado');
    expect(() => purchaseService.update(order, { items: [] })).toThrow('Apenas rascunhos podem ser editados');
  });

  test('staff can’t edit a purchase order or record its goods as received if their screen shows an old version of it', () => {
    const order = buy([rice]);
    const { updatedAt, items } = purchaseService.get(order);
    // Taken before the edit, so it holds the line ids and quantities that the old screen would
    // send.
    const seen = arrival(order, 5);
    // This edit carries the current time and is accepted. It also gives the order a new time, so
    // the two requests after it are outdated.
    purchaseService.update(order, { updatedAt, items: [...items, { ...rice, itemName: 'Milho' }] });
    const changed = 'Este pedido mudou em outra tela';
    expect(() => purchaseService.update(order, { updatedAt, notes: 'Ligar', items })).toThrow(changed);
    expect(() => purchaseService.receiveOrder({ ...seen, updatedAt })).toThrow(changed);
    // The notes are still empty and there are two lines, so the refused edit left no trace.
    expect(purchaseService.get(order)).toMatchObject({ status: 'draft', notes: null, items: [{}, {}] });
  });

  test('purchase suggestions become one draft order per preferred supplier, and products that have no preferred supplier are left out', () => {
    const [rice_, oil, salt] = [addProduct('Arroz'), addProduct('Óleo'), addProduct('Sal')];
    const [market, farm] = [addSupplier('Atacado'), addSupplier('Sítio')];
    // Three cases: the rice has a preferred supplier with a price, the oil has one without a
    // price, and the salt has a supplier that isn't preferred.
    supplierService.linkProduct({ supplierId: farm, productId: rice_, data: { isPreferred: true, unitCost: 4 } });
    supplierService.linkProduct({ supplierId: market, productId: oil, data: { isPreferred: true } });
    supplierService.linkProduct({ supplierId: market, productId: salt, data: { unitCost: 2 } });
    const drafts = purchaseService.generateFromSuggestions(
      [rice_, oil, salt].map((productId) => ({ productId, quantity: 3, unitCost: 9 })),
    );
    // The supplier's own price goes first: 3 × 4 = 12 for the rice, not 3 × 9. The oil has no such
    // price, so the suggested cost counts: 3 × 9 = 27. The salt appears in neither order.
    expect(drafts).toMatchObject([
      { supplierId: market, source: 'auto_replenishment', status: 'draft', totalCost: 27 },
      { supplierId: farm, totalCost: 12 },
    ]);
  });
});

test('a new preferred supplier of a product replaces the former one', () => {
  const productId = addProduct('Arroz');
  const [market, farm] = [addSupplier('Atacado'), addSupplier('Sítio')];
  // The order matters: the farm is linked last, so it must take the preference away from the
  // market.
  for (const supplierId of [market, farm])
    supplierService.linkProduct({ supplierId, productId, data: { isPreferred: true } });
  expect(supplierService.get(market).products).toMatchObject([{ isPreferred: false }]);
  expect(supplierService.get(farm).products).toMatchObject([{ isPreferred: true }]);
});

test('a new price for a supplier’s product changes neither its minimum order nor its delivery time', () => {
  const productId = addProduct('Arroz');
  const supplierId = addSupplier('Sítio');
  const conditions = { isPreferred: true, minOrderQuantity: 5, leadTimeDays: 2 };
  supplierService.linkProduct({ supplierId, productId, data: conditions });
  // Only the price is given. Fields that are missing from the request must keep their stored
  // values instead of going back to defaults.
  supplierService.linkProduct({ supplierId, productId, data: { unitCost: 4 } });
  const { products: linked } = supplierService.get(supplierId);
  expect(linked).toMatchObject([{ ...conditions, unitCost: 4, product: { name: 'Arroz' } }]);
});

test('a supplier is found without typing the accents of its name', () => {
  addSupplier('Atacado');
  addSupplier('Sítio');
  // The total is checked too, so a search that ignored its text and returned both suppliers would
  // fail.
  expect(supplierService.list({ search: 'sitio' })).toMatchObject({ total: 1, suppliers: [{ name: 'Sítio' }] });
});

test('the list of suppliers shows how many products each supplier sells', () => {
  const supplierId = addSupplier('Sítio');
  supplierService.linkProduct({ supplierId, productId: addProduct('Arroz'), data: {} });
  expect(supplierService.list({}).suppliers).toMatchObject([{ productCount: 1 }]);
});

test('the list of suppliers leaves out deactivated suppliers, unless it is asked to include them', () => {
  const [market] = [addSupplier('Atacado'), addSupplier('Sítio')];
  // Deleting only deactivates the supplier. Its record stays, which is why the second count below
  // is still 2.
  supplierService.delete(market);
  expect(supplierService.list().total).toBe(1);
  expect(supplierService.list({ activeOnly: false }).total).toBe(2);
});

test('if a request for the list of suppliers has invalid filters, the default filters apply', () => {
  supplierService.delete(addSupplier('Atacado'));
  // 0 isn't a valid value for any of the three filters. If it were taken as false, the deactivated
  // supplier would be listed and the total would be 1.
  const active = supplierService.list({ activeOnly: 0 as never, page: 0, limit: 0 });
  expect(active).toMatchObject({ total: 0, page: 1, limit: 50 });
});

describe('invoices', () => {
  // The name has an escaped ampersand and a line break, and the cost has ten decimals. The preview
  // must clean up the name but keep the cost exact.
  const rice = { code: '001', name: 'ACUCAR &amp; CIA\n 5KG', quantity: 2, cost: 3.1234567891, barcode: '789100' };
  const soda = { code: '002', name: 'Refrigerante', quantity: 12, cost: 4, unit: 'UN' };

  test('previewing a supplier’s invoice shows its taxes and suggests a product for each line, without storing anything', () => {
    // Each product can be found in only one way: this one has the invoice's item code but another
    // name, and the next has a similar name but no code.
    const byCode = addProduct('Gasosa', { externalCode: '002' });
    const byName = addProduct('Açúcar & Cia 5kg especial');
    const invoice = purchaseService.importNFeXml(invoiceXml({ lines: [rice, soda] }));
    // The subtotal is 2 × 3.1234567891, rounded to 6.25, plus 12 × 4 = 48. The taxes are 9.76 +
    // 0.65 = 10.41.
    expect(invoice).toMatchObject({
      invoiceKey: expect.stringMatching(/^\d{44}$/),
      invoiceNumber: '123',
      supplier: { name: 'Atacado P&B Ltda', tradeName: 'Atacado P&B Ltda', cnpj: '12345678000195', ie: '110042' },
      financials: { subtotal: 54.25, totalIcms: 9.76, totalPis: 0.65, totalTaxes: 10.41 },
      items: [
        { itemName: 'ACUCAR & CIA 5KG', unitCost: 3.1234567891, icmsRate: 18, pisValue: 0.65, productId: byName },
        { itemName: 'Refrigerante', itemCfop: '5102', productId: byCode, matchStatus: 'matched' },
      ],
    });
    expect(db.select().from(suppliers).all()).toEqual([]);
  });

  test('a barcode that consists of zeros is ignored when ZarnFood looks for the product of an invoice line', () => {
    // The product and the invoice line have the same zeros, so a plain comparison of barcodes
    // would match them.
    addProduct('Biscoito', { eanBarcode: '0000000000000' });
    const { items } = purchaseService.importNFeXml(invoiceXml({ lines: [{ ...soda, barcode: '0000000000000' }] }));
    expect(items).toMatchObject([{ productId: null }]);
  });

  test('an invoice line is matched with the product that has its barcode, even if that product has no stock control', () => {
    // The names have nothing in common, so only the barcode can lead to this product.
    const pizza = addProduct('Pizza', { manageStock: false, eanBarcode: '789100' });
    const { items } = purchaseService.importNFeXml(invoiceXml({ lines: [rice] }));
    expect(items).toMatchObject([{ productId: pizza, productName: 'Pizza' }]);
  });

  /** An invoice with rice and two lines of soda. `matches` asks to create one new product for both lines of soda. */
  function readInvoice() {
    const parsed = purchaseService.importNFeXml(invoiceXml({ lines: [rice, soda, soda] }));
    const newProductData = { name: 'Refri', categoryId, productType: 'finished' as const };
    return { parsed, matches: [1, 2].map((itemIndex) => ({ itemIndex, createNew: true, newProductData })) };
  }

  test('importing an invoice stores nothing if staff have assigned one of its lines to a product that doesn’t exist', () => {
    const { parsed, matches } = readInvoice();
    // The wrong line comes after two valid requests for a new product. Neither that product nor
    // the order may remain when the import fails.
    expect(() =>
      purchaseService.createFromNFe(parsed.xmlString, [...matches, { itemIndex: 0, productId: 999 }]),
    ).toThrow('Produto não encontrado');
    expect(db.select().from(purchaseOrders).all()).toEqual([]);
    expect(db.select().from(products).all()).toEqual([]);
  });

  test('importing an invoice creates a purchase order and the products that staff marked as new', () => {
    // The number is written with punctuation here and as plain digits in the invoice. Both must
    // lead to this supplier, or the import would create a second one.
    const supplierId = addSupplier('Atacado', '12.345.678/0001-95');
    const { parsed, matches } = readInvoice();
    const order = purchaseService.createFromNFe(parsed.xmlString, matches);
    expect(order).toMatchObject({
      supplierId,
      source: 'nfe_import',
      status: 'draft',
      totalIcms: parsed.financials.totalIcms,
    });
    // The new product has no price yet, so it isn't on sale. Otherwise it would be sold for R$ 0.00.
    const [refri, ...others] = db.select().from(products).all();
    expect(refri).toMatchObject({
      name: 'Refri',
      available: false,
      avgCostPrice: 4,
      stockUnit: 'UN',
      eanBarcode: null,
    });
    // Two lines asked for a new product with the same data, yet only one was created.
    expect(others).toEqual([]);
    // The rice wasn't assigned to a product, so the supplier's price list has only the soda.
    expect(supplierService.get(supplierId).products).toMatchObject([{ supplierProductCode: '002', unitCost: 4 }]);
  });

  test('editing an imported purchase order keeps the taxes, codes and products of its lines', () => {
    const { parsed, matches } = readInvoice();
    const { id } = purchaseService.createFromNFe(parsed.xmlString, matches);
    const { items } = purchaseService.get(id);
    // The lines go back as they were read, with their ids and only a new quantity, just as an edit
    // on the screen would send them.
    const edited = purchaseService.update(id, { items: items.map((line) => ({ ...line, quantityOrdered: 1 })) });
    const { id: productId } = db.select().from(products).get()!;
    expect(edited.items).toMatchObject([
      { itemNcm: '10063021', icmsRate: 18, productId: null, quantityOrdered: 1 },
      { productId },
      { productId },
    ]);
  });

  test('ZarnFood remembers which product staff chose for an item of an invoice, even if the product is renamed', () => {
    addSupplier('Atacado', '12.345.678/0001-95');
    const { parsed, matches } = readInvoice();
    purchaseService.createFromNFe(parsed.xmlString, matches);
    // Without the code and the old name, nothing in the product itself points to the invoice line
    // any more. Only the link that the import stored for this supplier can. The update needs no
    // condition, because there is just one product.
    const { id } = db.update(products).set({ externalCode: null, name: 'Guaraná' }).returning().get();
    expect(purchaseService.importNFeXml(parsed.xmlString).items[1]!.productId).toBe(id);
  });

  test('importing an invoice a second time offers only the lines that staff ignored the first time', () => {
    const [sugar, drink] = [addProduct('Açúcar', { stockUnit: 'un' }), addProduct('Gasosa', { stockUnit: 'un' })];
    const xml = invoiceXml({ lines: [rice, soda] });
    // The position of each argument is the number of the invoice line, and null means that staff
    // ignored that line.
    const take = (...productIds: (number | null)[]) =>
      purchaseService.createFromNFe(
        xml,
        productIds.map((productId, itemIndex) => ({ itemIndex, productId })),
      );
    // Receives what is still open on each line, so it can also be used on an order that has
    // already been received in part.
    const receive = (id: number) =>
      purchaseService.receiveOrder({
        id,
        items: purchaseService.get(id).items.map((line) => ({ ...line, quantityReceived: pendingQuantity(line) })),
      });

    // No line of the first order was linked to a product, so receiving it added nothing to the stock. The second import
    // therefore replaces this order.
    const first = take(null, null);
    receive(first.id);
    const order = take(null, drink);
    expect(purchaseService.get(first.id).status).toBe('cancelled');
    expect(receive(order.id).status).toBe('received');

    expect(purchaseService.importNFeXml(xml)).toMatchObject({
      earlierOrderId: order.id,
      items: [{ itemName: 'ACUCAR & CIA 5KG' }],
    });
    // This request still counts the lines as the first screen did. Only one line is left, so the
    // choice for a second one shows that the screen is outdated.
    expect(() => take(sugar, drink)).toThrow('mudou em outra tela');
    expect(() => take(null)).toThrow('Nenhum item foi vinculado');
    // The ignored line joins the existing order instead of starting a new one. The soda there has
    // already arrived and the sugar hasn't, so the order is partly received again.
    expect(take(sugar)).toMatchObject({ id: order.id, status: 'partial' });
    expect(receive(order.id).status).toBe('received');
    // 2 and 12 are the quantities on the invoice, so the soda wasn't booked a second time when the
    // sugar followed.
    expect([sugar, drink].map((id) => read(id).stockQuantity)).toEqual([2, 12]);
    // Both functions are called here without their object, so they work only if they don't need
    // `this` from the call.
    for (const again of [purchaseService.importNFeXml, purchaseService.createFromNFe]) {
      expect(() => again(xml)).toThrow(`já foi importada: é o pedido #${order.id}`);
    }
  });

  test('when a supplier’s invoice is imported, its items are matched to products by name first, then by the supplier’s code', () => {
    // No name is given, so each new product takes its name from the invoice line.
    const newProductData = { categoryId };
    const take = (invoice: Parameters<typeof invoiceXml>[0]) =>
      purchaseService.createFromNFe(
        invoiceXml(invoice),
        invoice.lines.map((_line, itemIndex) => ({ itemIndex, createNew: true, newProductData })),
      );
    // Both juices share the code 002, so only the name can tell them apart.
    const [lemon, grape] = ['Suco limão', 'Suco uva'].map((name) => ({ ...soda, name }));
    // The lemon juice appears twice but becomes one product. The ids are therefore 1 for lemon, 2
    // for grape and 3 for water.
    take({ lines: [lemon!, grape!, lemon!, { ...soda, code: '003', name: 'Água' }] });
    expect(db.select().from(products).all()).toMatchObject([{ name: lemon!.name }, { name: grape!.name }, {}]);

    // Another invoice number is needed, because an invoice that has already been imported would be
    // refused.
    const matched = (invoice: Parameters<typeof invoiceXml>[0]) =>
      purchaseService.importNFeXml(invoiceXml({ number: 124, ...invoice })).items.map(({ productId }) => productId);
    const renamed = { ...soda, code: '003', name: 'Agua min.' };
    const detergent = { ...soda, name: 'Detergente' };
    // The juices are found by name. The renamed water is found by its code 003. The detergent has
    // the code 002, which this supplier used for two juices, so it gets no suggestion.
    expect(matched({ lines: [grape!, lemon!, renamed, detergent] })).toEqual([2, 1, 3, null]);
    // With another supplier's tax number the same codes mean nothing, so even the water isn't
    // recognised.
    expect(matched({ lines: [renamed, detergent], cnpj: '98765432000111' })).toEqual([null, null]);
    // Some suppliers number the lines of each invoice anew, so water now has the code that the juices had before. Items
    // are still recognised by their names.
    const water = { ...soda, code: '002', name: 'Água' };
    const afresh = [water, { ...grape!, code: '003' }];
    expect(matched({ lines: afresh })).toEqual([3, 2]);
    // The code 003 used to belong to the water, but the water is on this invoice under another
    // code. The detergent must not inherit its product.
    expect(matched({ lines: [water, { ...detergent, code: '003' }] })).toEqual([3, null]);
    // If no supplier is given, an item gets the product that has the item's code.
    const { items } = purchaseService.importNFeXml(invoiceXml({ number: 125, lines: [renamed, detergent] }));
    expect(purchaseService.autoMatchNFeItems(items)).toMatchObject([{ productId: 3 }, { productId: 1 }]);
    // Here both lines have the code 003. The water is recognised by its name, so the code can't
    // also stand for the detergent.
    expect(
      matched({
        lines: [
          { ...soda, code: '003', name: 'Água' },
          { ...detergent, code: '003' },
        ],
      }),
    ).toEqual([3, null]);

    // Stores the new numbering: the water now has the code 002 and the grape juice 003. What this
    // supplier's codes mean must still not affect another supplier, as the next check shows.
    const choices = [3, 2].map((productId, itemIndex) => ({ itemIndex, productId }));
    purchaseService.createFromNFe(invoiceXml({ number: 126, lines: afresh }), choices);
    expect(matched({ lines: [{ ...detergent, code: '003' }], cnpj: '98765432000111' })).toEqual([null]);
    // If staff choose another product for an item, that product is suggested from then on.
    const productId = addProduct('Água com gás');
    purchaseService.createFromNFe(invoiceXml({ number: 127, lines: [water] }), [{ itemIndex: 0, productId }]);
    expect(matched({ lines: [water] })).toEqual([productId]);
  });

  test('if invoice items have the same name, ZarnFood finds each item’s product by its barcode or the supplier’s item code', () => {
    const [large, can] = ['789200', '789300'].map((eanBarcode) => addProduct(`Cola ${eanBarcode}`, { eanBarcode }));
    const line = (code: string, barcode?: string) => ({ ...soda, code, barcode });
    let number = 0;
    // The first line is linked to the given product. The number goes up with each call so that no
    // invoice counts as already imported, and it stays far below the 99 of the previews.
    const take = (productId: number | undefined, ...lines: ReturnType<typeof line>[]) =>
      purchaseService.createFromNFe(invoiceXml({ number: ++number, lines }), [{ itemIndex: 0, productId }]);
    const matched = (...lines: ReturnType<typeof line>[]) =>
      purchaseService.importNFeXml(invoiceXml({ number: 99, lines })).items.map(({ productId }) => productId);

    take(large, line('10', '789200'));
    // The names are equal, so the barcode has to lead the second line to the can instead of the
    // bottle that was chosen before.
    expect(matched(line('10', '789200'), line('11', '789300'))).toEqual([large, can]);
    // The code 10 was stored for the large bottle, but the barcode belongs to the can. The barcode
    // wins.
    expect(matched(line('10', '789300'))).toEqual([can]);
    // There is no barcode, the code is unknown and no other line competes, so the name alone
    // decides.
    expect(matched(line('11'))).toEqual([large]);
    // Both lines have the same name. Code 10 is known, so the unknown code 11 must be another item.
    addProduct(soda.name);
    expect(matched(line('10'), line('11'))).toEqual([large, null]);
    // Staff may choose a product that doesn't have the item's barcode. That choice is suggested again.
    const stocked = addProduct('Cola no estoque');
    take(stocked, line('11', '789300'));
    expect(matched(line('11', '789300'))).toEqual([stocked]);
  });

  test('a product’s purchase price comes from the newest invoice, even if the goods of an older one arrive later', () => {
    // With this method a product's `costPrice` follows the last purchase price, which makes it
    // comparable with the supplier's price.
    stockService.updateSettings({ stock_cost_method: 'last_cost' });
    const productId = addProduct('Gasosa', { stockUnit: 'un' });
    let number = 0;
    const buy = (date: string, cost: number) => {
      const xml = invoiceXml({ lines: [{ ...soda, cost }], number: ++number, date });
      const { id, supplierId } = purchaseService.createFromNFe(xml, [{ itemIndex: 0, productId }]);
      // Read before the goods arrive, so the first number returned shows the price right after the
      // import. The other two show the supplier's price and the product's after the delivery.
      const [link] = supplierService.get(supplierId!).products;
      purchaseService.receiveOrder({
        id,
        items: purchaseService.get(id).items.map((line) => ({ ...line, quantityReceived: 12 })),
      });
      return [link!.unitCost, supplierService.get(supplierId!).products[0]!.unitCost, read(productId).costPrice];
    };
    expect(buy('2026-12-20T10:00:00-03:00', 4)).toEqual([4, 4, 4]);
    // This invoice is three years older, so neither its import nor its late delivery may lower the
    // price. Its date has no time, a form that must be understood as well.
    expect(buy('2023-12-20', 2)).toEqual([4, 4, 4]);
    expect(buy('2026-12-20T13:30:00-03:00', 5)).toEqual([5, 5, 5]);
    // 14:00 at UTC-2 is earlier than 13:30 at UTC-3, so this invoice is older and changes no price.
    expect(buy('2026-12-20T14:00:00-02:00', 3)).toEqual([5, 5, 5]);
    // A cost that staff type always counts, whatever the dates of the invoices are.
    const [supplier] = supplierService.list().suppliers;
    stockService.batchAdjust({
      items: [{ productId, quantity: 1, type: 'adjustment_in', unitCost: 6, supplierId: supplier!.id }],
    });
    expect([supplierService.get(supplier!.id).products[0]!.unitCost, read(productId).costPrice]).toEqual([6, 6]);
  });

  test('cancelling a purchase order undoes the price change that the order made in the supplier’s price list', () => {
    stockService.updateSettings({ stock_cost_method: 'last_cost' });
    const productId = addProduct('Gasosa', { stockUnit: 'un' });
    // The tax number is the one on the test invoices, so the imports below all change this
    // supplier's price list.
    const supplierId = addSupplier('Atacado', '12345678000195');
    let number = 0;
    const take = (date: string, cost: number, unit = 'UN') =>
      purchaseService.createFromNFe(invoiceXml({ lines: [{ ...soda, cost, unit }], number: ++number, date }), [
        { itemIndex: 0, productId },
      ]).id;
    // Receives one unit of twelve. That is enough to change the product's cost, and the order
    // stays open, so it can still be cancelled.
    const receiveOne = (id: number) =>
      purchaseService.receiveOrder({
        id,
        items: purchaseService.get(id).items.map((line) => ({ ...line, quantityReceived: 1 })),
      });
    // The supplier's price comes first and the product's cost second. They can differ: the first
    // changes with an import, the second only when goods arrive.
    const prices = () => [supplierService.get(supplierId).products[0]!.unitCost, read(productId).costPrice];

    const wrong = take('2026-12-20', 9);
    receiveOne(wrong);
    purchaseService.cancel(wrong);
    // Dated two days before the wrong invoice. If the cancelled one still counted as the newest,
    // the price of 5 would be ignored.
    const right = take('2026-12-18', 5);
    receiveOne(right);
    expect(prices()).toEqual([5, 5]);

    // Cancelling the newest invoice brings back the price of the next newest one.
    const next = take('2026-12-21', 8);
    take('2026-12-19', 6);
    take('2023-12-19', 2);
    // The supplier's price is that of the newest invoice, although two older ones were imported
    // after it. The cost stays at 5, because no goods of these three have arrived.
    expect(prices()).toEqual([8, 5]);
    purchaseService.cancel(next);
    // Of the invoices that remain, the one of 19 December is the newest, so its 6 counts and not
    // the 2 that was imported last.
    expect(prices()).toEqual([6, 5]);

    const last = take('2026-12-22', 7);
    // Staff type a price after the import. Cancelling the order may undo only its own change, so
    // the 6.50 stays.
    supplierService.linkProduct({ supplierId, productId, data: { unitCost: 6.5 } });
    purchaseService.cancel(last);
    expect(prices()).toEqual([6.5, 5]);

    const items = [{ productId, itemName: 'Gasosa', quantityOrdered: 2, unitCost: 7 }];
    const { id } = purchaseService.create({ supplierId, items });
    receiveOne(id);
    expect(prices()).toEqual([7, 7]);
    purchaseService.cancel(id);
    // The supplier's price goes back to the newest invoice that remains, which is 6. The product's
    // cost stays at the 7 that was booked with the delivery.
    expect(prices()).toEqual([6, 7]);

    // When the newest invoice is cancelled, the price of 4 from the invoice before it counts again. That invoice is in
    // packets, but staff have received them as single units.
    receiveOne(take('2026-12-23', 4, 'PC'));
    purchaseService.cancel(take('2026-12-24', 50));
    // This one is older than the invoice with the price of 4, so it may change neither number,
    // even though its goods arrive last.
    receiveOne(take('2026-12-22', 3));
    expect(prices()).toEqual([4, 4]);
  });

  test.each([
    ['UNID', 'un'],
    ['UND', 'Unidade'],
    ['Un.', 'un'],
    ['un', 'UNID'],
  ])(
    'an invoice updates a product’s purchase price even if it spells the product’s unit differently: %s and %s',
    (unit, stockUnit) => {
      const productId = addProduct('Cerveja', { stockUnit });
      // A box costs 54 and is a different unit. Both lines go to the same product, so the test
      // also shows that the price of a box doesn't become the price of a single unit.
      const boxes = { ...soda, name: 'Cerveja', cost: 54, unit: 'CX' };
      const { supplierId } = purchaseService.createFromNFe(invoiceXml({ lines: [{ ...soda, unit }, boxes] }), [
        { itemIndex: 0, productId },
        { itemIndex: 1, productId },
      ]);
      expect(supplierService.get(supplierId!).products).toMatchObject([{ unitCost: 4 }]);
    },
  );

  // The third column is the total that the invoice states, if any, and 48 is the goods alone, 12 ×
  // 4. The year is that of the invoice's own local time: 23:50 at UTC-3 is already 2027 in UTC but
  // still counts as 2026.
  test.each([
    ['2026-12-31T23:50:00-03:00', 60, 48],
    ['2027-01-01T00:10:00-03:00', 60, 60],
    ['2027-01-01', undefined, 48],
  ])('the taxes CBS and IBS are included in an invoice’s total only from 2027 on: %s', (date, charged, totalCost) => {
    const xml = invoiceXml({ lines: [soda], date, charged });
    expect(purchaseService.importNFeXml(xml).financials).toMatchObject({ subtotal: 48, totalCost });
    // The stored order must have the same total as the preview, or staff would confirm one amount
    // and get another.
    expect(purchaseService.createFromNFe(xml)).toMatchObject({ totalCost });
  });

  // Each file fails at a different step: it isn't an invoice, it is cut off, it declares an
  // entity, or it has a number that can't be read. The 400 digits are a valid number as text, but
  // JavaScript turns them into Infinity.
  test.each([
    ['a web page', '<html><body>Olá</body></html>', 'não é uma nota fiscal'],
    ['a file that ends half-way', invoiceXml({ lines: [rice, soda] }).slice(0, -300), 'incompleto ou danificado'],
    ['an XML bomb', `<!DOCTYPE a [<!ENTITY a "aa">]>${invoiceXml({ lines: [rice] })}`, 'não é uma nota fiscal'],
    [
      'a quantity with a comma',
      invoiceXml({ lines: [rice] }).replace('2.0000', '2,5'),
      'valor que não pode ser lido: qCom "2,5"',
    ],
    [
      'a quantity with 400 digits',
      invoiceXml({ lines: [rice] }).replace('2.0000', '9'.repeat(400)),
      'valor que não pode ser lido',
    ],
  ])('a file that isn’t a valid invoice is refused: %s', (_what, xml, reason) => {
    expect(() => purchaseService.importNFeXml(xml)).toThrow(reason);
  });

  // XML allows nothing before its declaration, so a strict parser can refuse a file because of
  // such an empty line.
  test('an invoice that begins with an empty line can be imported', () => {
    expect(purchaseService.importNFeXml(`\n${invoiceXml({ lines: [soda] })}`).items).toHaveLength(1);
  });

  test('an invoice with thousands of escaped characters can be imported', () => {
    // Each name has three escaped characters, so 990 lines have 2,970. XML parsers often limit how
    // many they replace, and a normal invoice must stay within that limit.
    const lines = Array.from({ length: 990 }, (_, index) => ({
      ...soda,
      code: String(index),
      name: 'A&amp;B&#39;s &lt;',
    }));
    // The last line is checked, because a limit that is reached half-way would leave the names at
    // the end unconverted.
    expect(purchaseService.importNFeXml(invoiceXml({ lines })).items.at(-1)!.itemName).toBe("A&B's <");
  });
});
