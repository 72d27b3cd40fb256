import { z } from 'zod';

import { ORDER_TYPES, TABLE_SHAPES, TABLE_STATUSES } from '../types/values';
import { isRecord } from '../utils/json';
import { PAYMENT_METHOD_OPTIONS, paymentMethodCode } from '../utils/payment-methods';
import { roundPart } from '../utils/table-bill';
import { flag, number, reais, recordId, text, wholeNumber } from './fields';
import { orderLines } from './orders';

/**
 * These schemas check requests about tables and bills. Some come from the waiters' phones, so their data can't be
 * trusted.
 */

/** The number by which staff know the table. It isn't the table's id. A text such as "5" is accepted, too. */
const tableNumber = z.coerce.number().pipe(wholeNumber('Número da mesa').min(1, 'Informe o número da mesa'));

const columns = z.object({
  number: tableNumber,
  label: text('Nome da mesa').nullable(),
  seats: wholeNumber('Lugares').min(1, 'Lugares: pelo menos 1'),
  posX: number('Posição'),
  posY: number('Posição'),
  status: z.enum(TABLE_STATUSES, 'Status da mesa desconhecido'),
  shape: z.enum(TABLE_SHAPES, 'Formato de mesa desconhecido'),
  area: text('Área'),
  active: flag('Ativa'),
});

export const tableChange = columns.partial().extend({ id: recordId });
export const tableStatusChange = z.object({ tableId: recordId, status: columns.shape.status });

const orElse = <Field extends z.ZodType>(field: Field, usual: z.output<Field>) =>
  z.preprocess((value) => value || usual, field);

export const newTable = z
  .object({
    number: tableNumber,
    label: columns.shape.label.optional(),
    seats: orElse(columns.shape.seats, 4),
    posX: orElse(columns.shape.posX, 0),
    posY: orElse(columns.shape.posY, 0),
    shape: orElse(columns.shape.shape, 'square'),
    area: orElse(columns.shape.area, 'Salão'),
  })
  .transform((table) => ({ ...table, label: table.label || `Mesa ${table.number}` }));

export const tableCount = wholeNumber('Quantidade de mesas')
  .min(0, 'Quantidade de mesas: não pode ser negativa')
  .max(1000, 'Quantidade de mesas: no máximo 1000');

const amount = (field: string) =>
  reais(field)
    .nullish()
    .transform((value) => value ?? 0);
const part = (field: string) =>
  number(field)
    .transform(roundPart)
    .pipe(z.number().positive(`${field}: deve ser maior que zero`));
const units = (field: string) => wholeNumber(field).min(1, `${field}: pelo menos 1`);
const requestId = text('Código do envio')
  .max(100)
  .nullish()
  .transform((id) => id || null);
const userName = text('Usuário')
  .nullish()
  .transform((name) => name || 'Sistema');
const paymentMethod = text('Escolha a forma de pagamento')
  .transform(paymentMethodCode)
  .pipe(
    z.enum(
      PAYMENT_METHOD_OPTIONS.map(({ code }) => code),
      'Escolha a forma de pagamento',
    ),
  );

export const itemsPayment = z.object({
  tableNumber,
  selectedItems: z.array(
    z.object({ orderItemId: z.coerce.number(), quantityToPay: part('Quantidade a pagar') }),
    'Escolha os itens a pagar',
  ),
  paymentMethod,
  discount: amount('Desconto'),
  serviceFee: amount('Taxa de serviço'),
  userName,
  requestId,
  billDiscount: reais('Desconto da conta').optional(),
  total: reais('Total do pagamento').optional(),
});

export const itemReturn = z.object({
  orderItemId: z.coerce.number(),
  quantity: part('Quantidade a devolver'),
  reason: text('Informe o motivo da devolução').trim().min(1, 'Informe o motivo da devolução'),
  userName,
  requestId,
});

export const billClosing = z.object({
  tableNumber,
  paymentMethod,
  discount: amount('Desconto'),
  serviceFee: amount('Taxa de serviço'),
  billTotal: reais('Total da conta').optional(),
});

export const billSplit = z.object({
  tableNumber,
  splitCount: wholeNumber('Número de pessoas')
    .min(1, 'Número de pessoas: pelo menos 1')
    .max(20, 'Número de pessoas: no máximo 20'),
  payments: z
    .array(z.object({ method: paymentMethod.optional() }))
    .nullish()
    .transform((payments) => payments ?? []),
});

/** An item that a guest wants to pay. `unitPrice` is the price without extras. */
const preBillItem = z.object({
  productName: text('Produto'),
  quantity: part('Quantidade'),
  unitPrice: reais('Preço'),
  extras: z
    .array(z.object({ extraName: text('Adicional'), extraPrice: reais('Adicional'), quantity: units('Adicional') }))
    .optional(),
  amount: reais('Valor').optional(),
});

export const preBill = z.object({
  tableNumber,
  selectedItems: z
    .array(preBillItem)
    .nullish()
    .transform((items) => items ?? []),
  includeServiceFee: flag('Taxa de serviço').nullish(),
  discount: amount('Desconto'),
});

export const billMove = z.object({ fromTableNumber: tableNumber, toTableNumber: tableNumber });

/**
 * The ids of the table's unpaid orders. With them, the server finds the bill even if the guests have moved to another
 * table.
 */
export const billOrders = z
  .array(recordId)
  .nullish()
  .transform((ids) => ids ?? []);

/**
 * Accepts an extra's price under both of its names, `price` and `extraPrice`. Some apps on the restaurant's network
 * send the second one.
 */
const withExtraPrices = (lines: unknown): unknown =>
  asList(lines).map((line) => ({
    ...line,
    extras: asList(line.extras).map((extra) => ({ price: extra.extraPrice, ...extra })),
  }));
const asList = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : []);

const orderedLines = z.preprocess(
  withExtraPrices,
  orderLines
    .min(1, 'Escolha os itens')
    .refine((lines) => lines.every(({ quantity }) => quantity > 0), 'Quantidade: pelo menos 1'),
);

export const tableOrder = z.object({
  tableNumber,
  items: orderedLines,
  paymentMethod: text('Forma de pagamento').nullish(),
  discount: amount('Desconto'),
  notes: text('Observação').nullish(),
  requestId,
});

/** An order without a table, such as a takeaway. Waiters' phones and other devices on the network send it. */
export const counterOrder = z.object({
  items: orderedLines,
  orderType: z
    .enum(ORDER_TYPES, 'Tipo do pedido desconhecido')
    .nullish()
    .transform((type) => type ?? 'pickup'),
  customerId: recordId.nullish(),
  externalCustomerName: text('Nome do cliente').nullish(),
  discount: amount('Desconto'),
  requestId,
});
