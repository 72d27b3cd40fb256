/*
 * Checks the receipts, kitchen tickets, bills and reports that `PrinterService` prints, and how it
 * connects its two printers, without a real printer. Before each test, `beforeEach` asks for a
 * fresh database, fixes the clock and connects a fake printer, whose link appends the bytes it is
 * sent to the shared list `jobs`. A test then stores settings and often an order, calls a printing
 * method, and looks at `jobs` directly or as text through `papers`. Settings must be written
 * before the print that they should affect, because the service reads them anew for each job.
 */
import { db } from '@main/db';
import { writeRawSetting, writeSetting } from '@main/db/settings';
import type { SessionTotals } from '@shared/channels/cash';
import type { OrderDetails, OrderLine } from '@shared/channels/orders';
import { customers, orderItemExtras, orderItems, orders, restaurants } from '@shared/db/schema';
import type { BillOrder } from '@shared/schemas/printer';
import type { CashSession } from '@shared/types/records';
import { freshDatabase } from '@tests/support/database';
import { keepPicture, paperText } from '@tests/support/print-preview';
import { beforeEach, expect, test, vi } from 'vitest';

import { orderService } from './order.service';
import { PrinterService } from './printer.service';

/**
 * One call of a link's `send`. The tests count on one call for each paper, so the length of `jobs`
 * is the number of papers, and its order is the order of printing.
 */
interface PrintedJob {
  printer: string;
  bytes: Uint8Array;
}
/**
 * Replaced before each test. The fake link looks the variable up at every `send`, so it also
 * writes to the right list after a test has assigned a shortened one.
 */
let jobs: PrintedJob[];
let printers: PrinterService;

beforeEach(async () => {
  // The expected texts contain local times of São Paulo, three hours behind UTC, so the zone must
  // not depend on the computer that runs the tests. The fixed moment, 23:15 UTC, prints as
  // 20:15:00.
  process.env.TZ = 'America/Sao_Paulo';
  // Only `Date` is faked. Real timers keep running, so code that waits for a timeout doesn't get
  // stuck.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-06T23:15:00Z') });
  await freshDatabase();
  db.update(restaurants).set({ name: 'Pizzaria do João', phone: '(11) 3333-4444', serviceFeePercent: 10 }).run();
  jobs = [];
  // A printer at a serial port feeds and cuts some paper when it is connected, a Windows printer doesn't. The tests use
  // names of Windows printers, so that `jobs` is still empty when a test begins.
  printers = new PrinterService(async ({ portPath: printer }) => {
    // Stands for a printer that is off: `connect` resolves to false for this name.
    if (printer === 'Desligada') throw new Error('não está lá');
    const send = async (bytes: Uint8Array) => void jobs.push({ printer, bytes });
    return { isOpen: true, send, close: async () => {} };
  }, 0);
  // Connecting also saves 'Caixa' in the settings as the enabled main printer. The tests of `init`
  // rely on this when they disconnect it and expect it to come back.
  await printers.connect({ portPath: 'Caixa' });
});

/** The printed papers as text, each below its printer's name. */
async function papers(columns = 42): Promise<string[]> {
  // `columns` must match the paper that the test prints on: 42, or 32 if it has set a width of 58
  // mm. The index keeps the pictures of several papers from one test apart.
  const { currentTestName } = expect.getState();
  await Promise.all(jobs.map(({ bytes }, index) => keepPicture(bytes, columns, `${currentTestName}-${index}`)));
  return jobs.map(({ printer, bytes }) => `[${printer}]\n${paperText(bytes, columns)}\n`);
}

/**
 * Stores an order with two items and returns it as `orderService` reads it, so that ids and
 * default values come from the database. The amounts fit together: 2 pizzas at 45 plus 5 for the
 * crust make 100, and the soda adds 12, which gives 112. `fields` wins over the values here but
 * doesn't change the items, so a test that passes other amounts must keep the sum right itself.
 */
function storeOrder(fields: Partial<typeof orders.$inferInsert> = {}): OrderDetails {
  const customerId = db.insert(customers).values({ name: 'José', phone: '11999' }).returning().get().id;
  // A time without a zone counts as UTC, so 23:10:00 here is 20:10:00 on the receipt.
  const values = { source: 'counter', orderType: 'pickup', customerId, createdAt: '2026-03-06 23:10:00' } as const;
  const { id: orderId } = db
    .insert(orders)
    .values({ ...values, subtotal: 112, total: 112, paymentMethod: 'pix', paymentStatus: 'paid', ...fields })
    .returning()
    .get();
  const pizza = db
    .insert(orderItems)
    .values({
      orderId,
      productName: 'Pizza ½ Calabresa ½ Catupiry',
      unitPrice: 45,
      quantity: 2,
      subtotal: 90,
      notes: 'sem cebola\nbem assada',
    })
    .returning()
    .get();
  db.insert(orderItemExtras).values({ orderItemId: pizza.id, extraName: 'Borda recheada', extraPrice: 5 }).run();
  db.insert(orderItems).values({ orderId, productName: 'Guaraná 2L', unitPrice: 12, subtotal: 12 }).run();
  return orderService.getOrder(orderId)!;
}

test('a delivery receipt fits narrow paper and shows items, payment and both addresses', async () => {
  // Both numbers are text here and must work like real numbers: 58 mm gives 32 columns, and one
  // empty line stands between the last text and the cut.
  writeSetting('printer_config', { width: '58', linesToSkip: '1' });
  db.update(restaurants).set({ addressStreet: 'Rua Conceição de Monte Alegre', addressNumber: '107' }).run();
  const address = {
    street: 'Av. Brigadeiro Luís Antônio',
    number: '1500',
    neighborhood: 'Bela Vista',
    city: 'São Paulo',
  };
  // The delivery fee of 8 raises 112 to 120, and a customer who pays with 150 gets 150 − 120 = 30
  // back. The pizza's line includes its extras: 2 × (45 + 5) = 100.
  const order = storeOrder({
    orderType: 'delivery',
    deliveryFee: 8,
    total: 120,
    paymentMethod: 'cash',
    paymentStatus: 'pending',
    changeFor: 150,
    addressSnapshot: JSON.stringify(address),
    deliveryObservations: 'Interfone quebrado: ligar na portaria',
  });
  await printers.printOrder(order, 'full');
  expect((await papers(32)).join('')).toMatchInlineSnapshot(`
    "[Caixa]
             Pizzaria do Joao
           TEL: (11) 3333-4444
      Rua Conceicao de Monte Alegre,
                   107
     ================================
     PEDIDO: #0001
     DATA:   06/03/2026, 20:10:00
     CANAL:  BALCAO
     TIPO:   ENTREGA
     --------------------------------
     ITENS:
      2x Pizza 1/2          R$ 100.00
         Calabresa 1/2
         Catupiry
        + Borda recheada (1x)
        Obs: sem cebola
        bem assada
      1x Guarana 2L          R$ 12.00
     --------------------------------
     SUBTOTAL:              R$ 112.00
     TAXA ENTREGA:            R$ 8.00
    #TOTAL:                 R$ 120.00
     ================================
     PAGAMENTO: DINHEIRO (PENDENTE)
    *TROCO PARA: R$ 150.00
    *DEVOLVER:   R$ 30.00
     CLIENTE: Jose
     TEL: 11999

     ENDERECO:
     Av. Brigadeiro Luis Antonio,
     1500
     Bela Vista - Sao Paulo

    *OBS ENTREGA: Interfone quebrado:
    *ligar na portaria

     Obrigado pela preferencia!

     ✂
    "
  `);
});

test('the printed receipt of an iFood order shows iFood’s order number, iFood’s totals and who pays for the discounts', async () => {
  // A sponsor with a value of 0 gets no line on the receipt, so only iFood's 4.00 is printed.
  const benefit = {
    sponsorshipValues: [
      { name: 'IFOOD', value: 4 },
      { name: 'MERCHANT', value: 0 },
    ],
  };
  // The amounts follow iFood: 102 − 4 + 0.99 = 98.99, and the pizza's line shows 90, without the 5
  // for its crust, unlike on the delivery receipt above. The number 7781 comes from the mark at
  // the start of `notes`, which is then left out of the printed note. `formattedAddress` is
  // preferred to `streetName`, and 01:30 UTC on 7 March becomes 22:30 on 6 March.
  const order = storeOrder({
    source: 'ifood',
    orderType: 'delivery',
    notes: '[IFOOD #7781] Sem contato',
    pickupCode: '4321',
    subtotal: 102,
    benefits: 4,
    benefitsDetails: JSON.stringify([benefit]),
    additionalFees: 0.99,
    total: 98.99,
    paymentMethod: 'Cartão de Crédito',
    orderTiming: 'SCHEDULED',
    deliveryDateTime: '2026-03-07T01:30:00Z',
    externalCustomerName: 'Zeca', // the stored customer is called José
    customerDocument: '123.456.789-00',
    addressSnapshot: JSON.stringify({
      streetName: 'Rua A',
      formattedAddress: 'Rua A, 12 – fundos',
      complement: 'Torre 2 apto 81',
      neighborhood: 'Centro',
      city: 'São Paulo',
      reference: 'Ao lado da farmácia',
    }),
  });
  await printers.printOrder(order, 'full');
  expect((await papers()).join('')).toMatchInlineSnapshot(`
    "[Caixa]
                  Pizzaria do Joao
                TEL: (11) 3333-4444
     ==========================================
    #               COLETA: 4321
     ------------------------------------------
     PEDIDO: #7781
     DATA:   06/03/2026, 20:10:00
     CANAL:  IFOOD
     TIPO:   ENTREGA
    *AGENDADO PARA: 06/03/2026, 22:30:00
     ------------------------------------------
     ITENS:
      2x Pizza 1/2 Calabresa 1/2       R$ 90.00
         Catupiry
        + Borda recheada (1x)
        Obs: sem cebola
        bem assada
      1x Guarana 2L                    R$ 12.00
    *OBS DO PEDIDO: Sem contato
     ------------------------------------------
     SUBTOTAL:                        R$ 102.00
     PROMOCOES IFOOD:                   R$ 4.00
     TAXA DE SERVICO IFOOD:             R$ 0.99
    #TOTAL:                            R$ 98.99
     ==========================================
     PAGAMENTO: CARTAO DE CREDITO (PAGO)
       SUBSIDIO IFOOD: R$ 4.00
     CLIENTE: Zeca
     TEL: 11999
     CPF/CNPJ: 123.456.789-00

     ENDERECO:
     Rua A, 12 - fundos
     Torre 2 apto 81
     Centro - Sao Paulo
     Ao lado da farmacia

     Obrigado pela preferencia!



     ✂
    "
  `);
});

test('if there are two printers, the kitchen ticket prints only on the kitchen printer', async () => {
  // The width is stored before the kitchen printer is connected. The ticket must still be 32
  // columns wide, so connecting has to add to these settings and not replace them.
  writeSetting('printer_kitchen_config', { width: 58, linesToSkip: 0 });
  const order = storeOrder({
    source: '99food',
    orderTiming: 'SCHEDULED',
    deliveryDateTime: '2026-03-07T01:30:00Z',
    notes: '[99FOOD #12] Alergia a camarão',
  });
  // This is still one-printer mode, so the ticket goes to the main printer.
  await printers.printOrder(order, 'kitchen');
  // Writing the setting directly, not through `setPrinterMode`, leaves the kitchen printer
  // unconnected. The ticket must then be refused, and not quietly sent to the main printer.
  writeRawSetting('printer_mode', 'dual');
  await expect(printers.printOrder(order, 'kitchen')).rejects.toThrow(
    'Impressora de cozinha nao conectada. Verifique a conexao.',
  );
  await printers.connectKitchen({ portPath: 'Fogão' });
  await printers.printOrder(order, 'kitchen');
  await printers.printOrder(order, 'full');
  expect(jobs.map(({ printer }) => printer)).toEqual(['Caixa', 'Fogão', 'Caixa']);
  // Keeps only the kitchen printer's ticket, because `papers` renders everything that is in
  // `jobs`.
  jobs = jobs.slice(1, 2);
  expect((await papers(32)).join('')).toMatchInlineSnapshot(`
    "[Fogão]
    #           COZINHA #1
    #      RETIRADA 99FOOD #12
    #AGENDADO: 06/03/26 22:30

    #2x Pizza 1/2 Calabresa 1/2
    #   Catupiry
    *   + Borda recheada (1x)
    *  *** OBS: sem cebola
    *  bem assada ***

    #1x Guarana 2L

    *  *** OBS: Alergia a camarao ***
     --------------------------------
     ✂
    "
  `);
});

test("a kitchen ticket for a table shows the table's number and leaves out cancelled items", async () => {
  const order = storeOrder({ orderType: 'table', tableNumber: 5 });
  const [pizza, soda] = order.items as [OrderLine, OrderLine];
  // The kitchen cooks what was ordered less what was cancelled, whether or not it is paid: 2
  // pizzas with 1 paid stay 2, 3 sodas with 2 cancelled become 1, and the pudding's 1 − 1 = 0
  // removes its line.
  const items = [
    { ...pizza, paidQuantity: 1, cancelledQuantity: 0 },
    { ...soda, quantity: 3, cancelledQuantity: 2 },
    { ...soda, productName: 'Pudim', cancelledQuantity: 1 },
  ];
  await printers.printOrder({ ...order, items }, 'kitchen');
  const [ticket] = await papers();
  expect(ticket).toMatch(/MESA 5\n[^]*2x Pizza[^]*1x Guarana/);
  expect(ticket).not.toContain('Pudim');
});

test.each([
  ['delivery', 3, 3],
  ['delivery', '2', 2],
  ['delivery', -1, 1],
  ['delivery', 'muitas', 1],
  ['pickup', 3, 1],
] as const)(
  'the number of printed receipts can be set only for delivery orders: a %s order with the setting "%s" prints %d',
  async (orderType, copies, expected) => {
    // `receiptCopies` itself only caps the number at 20. That '2' counts as 2, and -1 or a word as
    // 1, depends on how the setting is stored and read. If -1 got through, the loop in
    // `printOrder` would not run and no receipt would print.
    writeSetting('global_delivery_print_copies', copies);
    await printers.printOrder(storeOrder({ orderType }), 'full');
    expect(jobs).toHaveLength(expected);
  },
);

test('control characters in texts from customers are not sent to the printer as commands', async () => {
  // The `@`, `V` and `p` after the control characters would complete printer commands. Once the
  // control characters are dropped, they print as ordinary text, which gives `Ze@V` and `Cp?`.
  const order = storeOrder({
    externalCustomerName: '𝓩é\x1b@\x1dV\x01 🍕\x7f',
    customerId: null,
    pickupCode: 'Ç\x1bp☕',
    addressSnapshot: 'Rua B, 7, Bairro: Centro', // the web menu stores addresses as plain text
  });
  await printers.printOrder(order, 'full');
  // The only commands are one reset and one cut. None opens the cash drawer (`ESC p`).
  const bytes = Buffer.from(jobs[0]!.bytes).toString('latin1');
  // Splitting at a command gives one part more than there are matches. Reading the bytes as latin1
  // keeps one character per byte, so the commands can be searched for just as they were sent.
  const count = (command: string) => bytes.split(command).length - 1;
  expect([count('\x1b@'), count('\x1dV'), count('\x1bp')]).toEqual([1, 1, 0]);
  const [paper] = await papers();
  expect(paper).toContain('CLIENTE: Ze@V\n');
  expect(paper).toContain('COLETA: Cp?\n');
  expect(paper).toContain('ENDERECO:\n Rua B, 7, Bairro: Centro\n');
});

test.each([32, 42])('extremely long texts and orders are shortened on paper of %d columns', async (columns) => {
  writeSetting('printer_config', { width: columns === 32 ? 58 : 80 });
  const order = storeOrder();
  // Each text strains the line breaking in another way: an indent that fills a whole line,
  // thousands of short lines, one word without a place to break it, and thousands of lines that
  // hold only a space.
  for (const text of [`${' '.repeat(columns)}Rua A`, 'x\n'.repeat(2000), 'x'.repeat(200_000), ' \n'.repeat(2000)]) {
    // The amounts are far wider than usual too. They must neither make a layout throw nor stretch
    // the paper.
    const items = order.items.map((item) => ({
      ...item,
      productName: text,
      notes: text,
      quantity: 1e20,
      unitPrice: 1e20,
      subtotal: 1e40,
    }));
    const odd = { ...order, addressSnapshot: text, deliveryObservations: text, customer: null, items };
    // Each of the four texts gives four papers, so 16 are printed before the long order below adds
    // the last one.
    await printers.printOrder({ ...odd, externalCustomerName: text }, 'full');
    await printers.printOrder(odd, 'kitchen');
    await printers.printPreConta(5, items);
    await printers.printTableBill(5, [odd]);
  }
  await printers.printOrder({ ...order, items: Array.from({ length: 5000 }, () => order.items[0]!) }, 'full');
  const printed = await papers(columns);
  // The papers with long texts must stay below 200 lines. The last one, with 5000 ordinary items,
  // may be longer but must stay below 1000. It refers staff to the screen for the rest and still
  // ends with the order's stored total of 112.00, not with the sum of 5000 items.
  expect(Math.max(...printed.slice(0, -1).map((paper) => paper.split('\n').length))).toBeLessThan(200);
  expect(printed.at(-1)!.split('\n').length).toBeLessThan(1000);
  expect(printed.at(-1)).toMatch(/veja o resto na tela[^]*TOTAL: +R\$ 112.00/);
});

/**
 * An item of a table's bill, unpaid and not cancelled unless `rest` says otherwise. `rest` is
 * spread last, so its fields win.
 */
const billed = (productName: string, unitPrice: number, quantity: number, rest = {}): BillOrder['items'][number] => ({
  productId: 1,
  productName,
  unitPrice,
  quantity,
  paidQuantity: 0,
  cancelledQuantity: 0,
  extras: [],
  ...rest,
});

test("a table's bill lists the unpaid items of all its orders, with extras included in the price", async () => {
  const stuffedCrust = [{ extraName: 'Borda', extraPrice: 5, quantity: 1 }];
  // Beer: 3 − 1 paid − 1 cancelled leaves 1, and the other order adds 1, so 2 cost 24.00. Half a
  // pizza with crust costs 0.5 × (40 + 5) = 22.50 and the plain one 40.00, which makes 86.50. The
  // fee is taken after the discounts of 2 + 3: 10% of 81.50 is 8.15. The total is 86.50 + 8.15 − 5
  // = 89.65.
  await printers.printTableBill(5, [
    { discount: 2, serviceFee: 0, items: [billed('Cerveja', 12, 3, { paidQuantity: 1, cancelledQuantity: 1 })] },
    {
      discount: 3,
      serviceFee: 0,
      items: [
        billed('Cerveja', 12, 1),
        billed('Pizza', 40, 1, { paidQuantity: 0.5, extras: stuffedCrust }),
        billed('Pizza', 40, 1), // listed separately, because it has no stuffed crust
        billed('Pudim', 9, 1, { paidQuantity: 0.9999 }), // fully paid, in three parts of 0.3333
      ],
    },
  ]);
  expect((await papers()).join('')).toMatchInlineSnapshot(`
    "[Caixa]
                  Pizzaria do Joao
    #             PRE-CONTA MESA 5
     ==========================================
     DATA: 06/03/2026, 20:15:00
     ------------------------------------------
     ITENS:
      2x Cerveja                       R$ 24.00
     1/2x Pizza                        R$ 22.50
        + Borda (1x)
      1x Pizza                         R$ 40.00
     ------------------------------------------
     SUBTOTAL:                         R$ 86.50
     TAXA SERVICO (10%):                R$ 8.15
     DESCONTO:                          R$ 5.00
    #TOTAL:                            R$ 89.65
     ==========================================

         Este cupom nao e documento fiscal



     ✂
    "
  `);
});

test("a table's bill shows the service fee that is stored with the order", async () => {
  // A calculated fee would be 10% of 40, which is 4.00. The stored 3.50 must win, although the
  // label still says 10%, and the total is 40 + 3.50 = 43.50.
  await printers.printTableBill(5, [{ discount: 0, serviceFee: 3.5, items: [billed('Pizza', 40, 1)] }]);
  expect((await papers())[0]).toMatch(/TAXA SERVICO \(10%\): +R\$ 3.50\n#TOTAL: +R\$ 43.50/);
});

test("a table's bill with a discount above its value has a total of 0", async () => {
  // Without a lower limit, a discount of 99 on 40 would print a negative total. The discount
  // itself is still shown in full.
  await printers.printTableBill(5, [{ discount: 99, serviceFee: 0, items: [billed('Pizza', 40, 1)] }]);
  expect((await papers())[0]).toMatch(/DESCONTO: +R\$ 99.00\n#TOTAL: +R\$ 0.00/);
});

test('a receipt leaves out returned items', async () => {
  const order = storeOrder();
  const [pizza, soda] = order.items as [OrderLine, OrderLine];
  // One of two pizzas is left and prints as 1x. The soda was ordered once, so cancelling one
  // leaves nothing to list.
  const items = [
    { ...pizza, quantity: 2, cancelledQuantity: 1 },
    { ...soda, cancelledQuantity: 1 },
  ];
  await printers.printOrder({ ...order, items }, 'full');
  const [paper] = await papers();
  expect(paper).toMatch(/ 1x Pizza/);
  expect(paper).not.toMatch(/Guarana/);
});

test('if part of an order was paid online, its receipt asks only for the rest', async () => {
  const order = storeOrder({ paymentMethod: 'cash', paymentStatus: 'pending' });
  // Of the total of 112, 80 is already paid, so 32 is still to be collected. The change must be
  // reckoned from that rest, 50 − 32 = 18, because the 50 would not even cover the full total.
  await printers.printOrder({ ...order, paidOnline: 80, changeFor: 50 }, 'full');
  expect((await papers())[0]).toMatch(/COBRAR: +R\$ 32.00\n.*50.00\n.*DEVOLVER: +R\$ 18.00/);
});

test('a receipt shows R$ 0.00 to give back if the customer’s cash is less than the total', async () => {
  // 100 − 112 is −12, and a negative amount to hand back would only confuse staff.
  await printers.printOrder(storeOrder({ paymentMethod: 'cash', paymentStatus: 'pending', changeFor: 100 }), 'full');
  expect((await papers())[0]).toMatch(/DEVOLVER: +R\$ 0.00/);
});

test('a receipt shows no cash to hand back if the customer pays by Pix, even if they had asked for change', async () => {
  // The payment is still pending, so it can't be the paid status that hides the lines about
  // change. The receipt must go by the payment method, not by whether `changeFor` is filled.
  const order = storeOrder({ paymentMethod: 'pix', paymentStatus: 'pending', changeFor: 150 });
  await printers.printOrder(order, 'full');
  expect((await papers())[0]).not.toMatch(/TROCO|DEVOLVER/);
});

test("a table's receipt still lists its items after guests have paid all of them one by one", async () => {
  const order = storeOrder();
  const items = order.items.map((item) => ({ ...item, paidQuantity: item.quantity }));
  // The order's amounts are 0 here, so the receipt can't take its subtotal from them. It must add
  // up the items again, 2 × (45 + 5) + 12 = 112, and show the same 112 as paid in parts.
  await printers.printOrder({ ...order, items, subtotal: 0, deliveryFee: 0, total: 0 }, 'full');
  expect((await papers())[0]).toMatch(
    /Guarana(.|\n)*SUBTOTAL: +R\$ 112.00\n PAGO EM PARTES: +R\$ 112.00\n#TOTAL: +R\$ 0.00/,
  );
});

test('a printed bill for one guest lists only that guest’s items, and the service fee only if it is charged', async () => {
  // A quantity can be a fraction, as when guests share a dish: half a pizza at 50 is 25. The juice
  // with two extras costs 20 + 2 × 2.50 = 25. Together that is 50, or 55 with the fee of 10%.
  const items = [
    { productName: 'Pizza', quantity: 0.5, unitPrice: 50 },
    {
      productName: 'Suco',
      quantity: 1,
      unitPrice: 20,
      extras: [{ extraName: 'Hortelã', extraPrice: 2.5, quantity: 2 }],
    },
  ];
  await printers.printPreConta(5, items);
  // Without the fee, the total equals the subtotal of 50.
  await printers.printPreConta(5, items, false);
  const [withFee, withoutFee] = await papers();
  expect(withFee).toMatchInlineSnapshot(`
    "[Caixa]
                  Pizzaria do Joao
    #         PRE-CONTA SELECAO MESA 5
     ==========================================
     DATA: 06/03/2026, 20:15:00
     ------------------------------------------
     ITENS SELECIONADOS:
     1/2x Pizza                        R$ 25.00
      1x Suco                          R$ 25.00
        + Hortela (2x)
     ------------------------------------------
     SUBTOTAL:                         R$ 50.00
     TAXA SERVICO (10%):                R$ 5.00
    #TOTAL SELECAO:                    R$ 55.00
     ==========================================

         Este cupom nao e documento fiscal



     ✂
    "
  `);
  expect(withoutFee).not.toContain('TAXA SERVICO');
  expect(withoutFee).toMatch(/TOTAL SELECAO: +R\$ 50.00/);
});

test('the report on a closed cash session shows its sales, withdrawals, counted money and differences', async () => {
  // `openedAt` has no zone and `closedAt` ends in Z, but both count as UTC: 15:00 prints as 12:00,
  // and 23:10 as 20:10. The operator counted 245 of the expected 250, a difference of −5, and the
  // missing Pix count prints as 0. The manager's confirmed figures have their own section, so the
  // audited difference is 0 while the operator's stays −5.
  const session = {
    id: 8,
    openedBy: 'Ana Conceição',
    openedAt: '2026-03-06 15:00:00',
    closedAt: '2026-03-06T23:10:00.000Z',
    initialFloat: 100,
    countedCash: 245,
    countedCard: 300,
    countedPix: null,
    reconciledAt: '2026-03-06T23:14:00.000Z',
    reconciledBy: 'João',
    finalCash: 250,
    finalCard: 300,
    finalPix: 0,
    finalDifference: 0,
    finalNotes: 'nota de 5 achada atrás da gaveta do caixa',
  } as CashSession;
  // The cancelled withdrawal must not appear. The iFood refund is listed below the line for card,
  // Pix and app with its 12.00, apart from the cash withdrawals of 42.50. A description that is
  // too long is cut off, not wrapped.
  const totals = {
    totalSales: 1480.5,
    salesByMethod: [
      { method: 'cash', total: 180.5, count: 4 },
      { method: 'Crédito à vista', total: 1300, count: 9 },
    ],
    salesByChannel: [{ source: 'counter', total: 1480.5, count: 13 }],
    cashin: 0,
    cashouts: 42.5,
    refunds: 12,
    expectedCash: 250,
    expectedCard: 300,
    expectedPix: 0,
    movements: [
      { type: 'cashout', description: 'Gelo e carvão para a churrasqueira', paymentMethod: null },
      { type: 'cashout', description: 'Engano', cancelled: true, paymentMethod: null },
      { type: 'cashout', description: 'Reembolso iFood', paymentMethod: 'ifood_online' },
    ],
  } as SessionTotals;
  await printers.printSessionReport(session, totals, { showChannels: true });
  expect((await papers()).join('')).toMatchInlineSnapshot(`
    "[Caixa]
                  Pizzaria do Joao
    #           FECHAMENTO DE CAIXA
     ------------------------------------------
     SESSAO:   #8
     OPERADOR: Ana Conceicao
     ABERTURA: 06/03/26 12:00
     FECHADO:  06/03/26 20:10
     ------------------------------------------
     FUNDO INICIAL:                   R$ 100.00
     VENDAS (TOTAL):                 R$ 1480.50
     ------------------------------------------
     VENDAS POR FORMA DE PAGAMENTO:
       DINHEIRO:                      R$ 180.50
       CREDITO A VISTA:              R$ 1300.00
     ------------------------------------------
     VENDAS POR CANAL DE PEDIDO:
       BALCAO / PDV:                 R$ 1480.50
     ------------------------------------------
     ENTRADAS/SUPRIM.:                  R$ 0.00
     SAIDAS/SANGRIAS:                  R$ 42.50
       Gelo e carvao para a churras
       CARTAO/PIX/APP:                 R$ 12.00
       Reembolso iFood
     ==========================================
    *CONFERENCIA DO OPERADOR:
       DINHEIRO ESPERADO:             R$ 250.00
       CARTAO ESPERADO:               R$ 300.00
       PIX ESPERADO:                    R$ 0.00
     ------------------------------------------
       DIN. INFORMADO:                R$ 245.00
       CARTAO INFORMADO:              R$ 300.00
       PIX INFORMADO:                   R$ 0.00
       DIFERENCA (DIN):                R$ -5.00
       DIFERENCA (CART):                R$ 0.00
       DIFERENCA (PIX):                 R$ 0.00
     ------------------------------------------
    *  DIFERENCA TOTAL:                R$ -5.00
     ==========================================
    *AUDITORIA GERENCIAL:
       GERENTE: Joao
       DATA:    06/03/26 20:14
     ------------------------------------------
       DIN. CONFIRMADO:               R$ 250.00
       CARTAO CONFIRMD.:              R$ 300.00
       PIX CONFIRMADO:                  R$ 0.00
    *  DIF. AUDITADA:                   R$ 0.00
       OBS: nota de 5 achada atras da gaveta do
     ------------------------------------------


     __________________________________________
             Assinatura do Responsavel



     ✂
    "
  `);
});

test('the test page fits 58 mm paper, and the paper is cut after it', async () => {
  writeSetting('printer_config', { width: 58, linesToSkip: 2 });
  await printers.printTest();
  const rule = '='.repeat(32);
  // The exact bytes matter here: `ESC @` resets the printer, `ESC a` aligns, `GS !` sets the size,
  // `ESC E` switches bold type and `GS V` cuts. The last rule is followed by its own line feed and
  // by two more for `linesToSkip`.
  expect(Buffer.from(jobs[0]!.bytes).toString('latin1')).toBe(
    [
      '\x1b@\x1ba\x01\x1d!\x01\x1bE\x01TESTE DE IMPRESSAO\nZarnFood\n',
      `\x1ba\x00\x1d!\x00\x1bE\x00${rule}\nImpressao direta sem acentos!\n`,
      'Acentuantes removidos para\ncompatibilidade.\nData: 06/03/2026, 20:15:00\n',
      `\x1ba\x01${rule}\n\n\n\x1dV\x01`,
    ].join(''),
  );
});

/**
 * The main printer comes first, then the kitchen's.
 */
const connected = () => [printers.isConnected(), printers.isKitchenConnected()];

test('the test page can’t be printed while the main printer isn’t connected', async () => {
  // A printer that was disconnected on purpose must not be connected again by its next job, or the
  // test page would print.
  await printers.disconnect();
  await expect(printers.printTest()).rejects.toThrow('Impressora principal nao conectada. Verifique a conexao.');
});

test('when ZarnFood starts, it connects the kitchen’s printer only if the settings ask for two printers', async () => {
  // Disconnecting leaves the settings alone, so `init` still finds 'Caixa' there.
  await printers.disconnect();
  writeSetting('printer_kitchen_config', { portPath: 'Fogão', enabled: true });
  await printers.init();
  expect(connected()).toEqual([true, false]);
  // The mode is written directly, so that only `init` can be what connects the kitchen's printer.
  writeRawSetting('printer_mode', 'dual');
  await printers.init();
  expect(connected()).toEqual([true, true]);
});

test('switching to two-printer mode connects the kitchen’s printer, and switching back to one-printer mode disconnects it', async () => {
  // So far the kitchen's printer exists only in the settings. `setPrinterMode` needs both the port
  // and `enabled` to connect it.
  writeSetting('printer_kitchen_config', { portPath: 'Fogão', enabled: true });
  await printers.setPrinterMode('dual');
  expect(connected()).toEqual([true, true]);
  await printers.setPrinterMode('single');
  expect(connected()).toEqual([true, false]);
});

test('if a new printer can’t be connected, the old one stays in the settings', async () => {
  // Opening fails before anything is saved, so the settings keep 'Caixa'. The old connection is
  // gone all the same, as the refused test page shows.
  expect(await printers.connect({ portPath: 'Desligada' })).toBe(false);
  await expect(printers.printTest()).rejects.toThrow('Impressora principal nao conectada. Verifique a conexao.');
  // Without a port, `connect` only disconnects. This must leave the saved printer alone too.
  expect(await printers.connect({})).toBe(false);
  await printers.init(); // connects 'Caixa' again
  expect(printers.isConnected()).toBe(true);
});
