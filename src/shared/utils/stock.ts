import type { StockCount, StockCountLine } from '../channels/stock';
import type { Product, PurchaseOrderItem } from '../types/records';
import type { StockMovementType } from '../types/values';
import { parseJson, recordsOf } from './json';
import { roundToCents } from './money';

/** Quantities have at most 6 decimals: a kilo less ten times 0.1 is nothing left, not 0.0000000000000001. */
export const roundQuantity = (quantity: number): number => Math.round(quantity * 1e6) / 1e6 + 0;

/** Invoices have unit costs of up to 10 decimals: an average has no more, and 3.3333330000000005 is 3.333333. */
export const roundUnitCost = (cost: number): number => Math.round(cost * 1e10) / 1e10;

/** What a unit of a product is worth: what was paid on average, else its typed or computed cost. */
export const referenceCost = ({ avgCostPrice, costPrice }: Pick<Product, 'avgCostPrice' | 'costPrice'>): number =>
  avgCostPrice || costPrice;

/**
 * Invoices aren't imported in the order in which they were written: an older one changes no price that a newer one has
 * set. Where a date isn't known, the price that was told last counts.
 */
export const isOutdated = (invoiceDate: string | null | undefined, priceDate: string | null | undefined): boolean =>
  Date.parse(invoiceDate ?? '') < Date.parse(priceDate ?? '');

const PIECE = { of: 'pieces', size: 1 };

const UNITS: Readonly<Record<string, { of: string; size: number }>> = {
  kg: { of: 'weight', size: 1000 },
  g: { of: 'weight', size: 1 },
  l: { of: 'volume', size: 1000 },
  ml: { of: 'volume', size: 1 },
  un: PIECE,
  uni: PIECE,
  und: PIECE,
  unid: PIECE,
  // Invoices have room for six letters.
  unidad: PIECE,
  unidade: PIECE,
};

/**
 * How many of one unit another one holds: 1000 g are in a kg, and 1 "un" is in a "UNID". Undefined where nobody can
 * know, as for the bottles in a box.
 */
export function unitsIn(whole: string, part: string): number | undefined {
  const [outer, inner] = [withoutDot(whole), withoutDot(part)];
  if (outer === inner) return 1;
  const [large, small] = [UNITS[outer], UNITS[inner]];
  return large && large.of === small?.of ? large.size / small.size : undefined;
}

/** As "Un." is written. */
const withoutDot = (unit: string): string => unit.toLowerCase().replace(/\.$/, '');

/** "1.234,5", as the fields for quantities have it: "2.500 kg" is two tons and a half to whoever reads it here. */
export const formatDecimal = (quantity: number, decimals?: number): string =>
  quantity.toLocaleString('pt-BR', { minimumFractionDigits: decimals, maximumFractionDigits: decimals ?? 6 });

export type StockLevel = 'negative' | 'empty' | 'low' | 'ok';

/** What is made to order is never short itself: its ingredients are. */
export function stockLevel({
  stockQuantity,
  minStockThreshold,
  isMadeToOrder,
}: Pick<Product, 'stockQuantity' | 'minStockThreshold'> & { isMadeToOrder: boolean }): StockLevel {
  if (isMadeToOrder) return 'ok';
  if (stockQuantity < 0) return 'negative';
  if (stockQuantity === 0) return 'empty';
  return stockQuantity <= minStockThreshold ? 'low' : 'ok';
}

/** Unit costs may have more decimals than money: what they come to is paid to the cent. */
export const costOf = (quantity: number, unitCost: number): number => roundToCents(quantity * unitCost);

/** What of a purchase's line hasn't arrived yet. */
export const pendingQuantity = ({
  quantityOrdered,
  quantityReceived,
}: Pick<PurchaseOrderItem, 'quantityOrdered' | 'quantityReceived'>): number =>
  Math.max(0, roundQuantity(quantityOrdered - quantityReceived));

/** What was counted, each line against the stock of that moment. */
export const countLines = ({ notes }: Pick<StockCount, 'notes'>): StockCountLine[] =>
  recordsOf(parseJson(notes)) as unknown as StockCountLine[];

/** What changed the stock, as its ledger calls it. */
export const STOCK_OPERATIONS: Readonly<Record<StockMovementType, string>> = {
  sale: 'Venda Direta',
  purchase: 'Entrada por Compra',
  recipe_consumption: 'Consumo Ficha Técnica',
  count_adjustment: 'Ajuste de Balanço',
  adjustment_in: 'Ajuste Manual Entrada',
  adjustment_out: 'Ajuste Manual Saída',
  sale_cancel: 'Venda Cancelada',
};
