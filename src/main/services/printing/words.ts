import type { Order } from '@shared/types/records';

const SOURCES = new Map([
  ['counter', 'BALCAO'],
  ['delivery', 'DELIVERY'],
  ['whatsapp', 'WHATSAPP'],
  ['ifood', 'IFOOD'],
]);

const ORDER_TYPES = new Map([
  ['pickup', 'RETIRADA'],
  ['delivery', 'ENTREGA'],
  ['table', 'MESA'],
  ['on_site', 'NO LOCAL'],
]);

const PAYMENT_METHODS = new Map([
  ['cash', 'DINHEIRO'],
  ['credit', 'CARTAO CREDITO'],
  ['credit_card', 'CARTAO CREDITO'],
  ['debit', 'CARTAO DEBITO'],
  ['debit_card', 'CARTAO DEBITO'],
  ['pix', 'PIX'],
  ['ifood_online', 'IFOOD ONLINE'],
  ['ifood_voucher', 'IFOOD VOUCHER'],
  ['99food_online', '99FOOD ONLINE'],
]);

/** The names of payment methods on the closing report, short enough for narrow paper. */
const REPORT_PAYMENT_METHODS = new Map([
  ['cash', 'DINHEIRO'],
  ['pix', 'PIX'],
  ['credit', 'CARTAO CRED.'],
  ['debit', 'CARTAO DEB.'],
  ['ifood_online', 'IFOOD ONLINE'],
  ['99food_online', '99FOOD ONLINE'],
  ['multiple', 'MULTIPLOS'],
]);

const REPORT_CHANNELS = new Map([
  ['counter', 'BALCAO / PDV'],
  ['ifood', 'IFOOD'],
  ['whatsapp', 'WHATSAPP / AI'],
  ['manual', 'MANUAL'],
]);

/**
 * Returns a function that translates codes for printing. Codes without a translation, such as a marketplace's own
 * payment method, are printed in capitals.
 */
const translateBy =
  (words: Map<string, string>, ifEmpty = '') =>
  (code: string | null | undefined): string =>
    code ? (words.get(code.toLowerCase()) ?? code.toUpperCase()) : ifEmpty;

export const translateSource = translateBy(SOURCES);
const translateOrderType = translateBy(ORDER_TYPES);
export const translatePaymentMethod = translateBy(PAYMENT_METHODS, '--');
export const reportPaymentMethod = translateBy(REPORT_PAYMENT_METHODS, 'OUTRO');
export const reportChannel = translateBy(REPORT_CHANNELS, 'OUTRO');

/** Where the order goes, in the words of the receipt: "MESA 3", "ENTREGA" or "RETIRADA". */
export const destinationOf = ({ orderType, tableNumber }: Pick<Order, 'orderType' | 'tableNumber'>): string =>
  [translateOrderType(orderType), orderType === 'table' && tableNumber].filter(Boolean).join(' ');
