import type { StockCount, StockCountLine } from '../channels/stock';
import type { Product, PurchaseOrderItem } from '../types/records';
import type { StockMovementType } from '../types/values';
import { parseJson, recordsOf } from './json';
import { roundToCents } from './money';

/**
 * Rounds a quantity to 6 decimals, which removes rounding errors such as 0.0000000000000001. The `+ 0` turns -0 into 0.
 */
export const roundQuantity = (quantity: number): number => Math.round(quantity * 1e6) / 1e6 + 0;

/**
 * Rounds a unit cost to 10 decimals, the most that invoices have. This removes rounding errors, such as
 * 3.3333330000000005 for 3.333333.
 */
export const roundUnitCost = (cost: number): number => Math.round(cost * 1e10) / 1e10;

export const referenceCost = ({ avgCostPrice, costPrice }: Pick<Product, 'avgCostPrice' | 'costPrice'>): number =>
  avgCostPrice || costPrice;

/** True if an invoice must not change a price, because the price is from a newer invoice. */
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
  // "unidade", cut off after six letters, because invoices have no room for more.
  unidad: PIECE,
  unidade: PIECE,
};

/**
 * Returns how many of the unit `part` make one `whole`: 1000 "g" make a "kg". Undefined if that depends on the product.
 */
export function unitsIn(whole: string, part: string): number | undefined {
  const [outer, inner] = [withoutDot(whole), withoutDot(part)];
  if (outer === inner) return 1;
  const [large, small] = [UNITS[outer], UNITS[inner]];
  return large && large.of === small?.of ? large.size / small.size : undefined;
}

/** Turns "Un." into "un". */
const withoutDot = (unit: string): string => unit.toLowerCase().replace(/\.$/, '');

/**
 * Formats a quantity in the Brazilian way, as "1.234,5". With a point for the decimals, staff would read "2.500 kg" as
 * 2500 kg.
 */
export const formatDecimal = (quantity: number, decimals?: number): string =>
  quantity.toLocaleString('pt-BR', { minimumFractionDigits: decimals, maximumFractionDigits: decimals ?? 6 });

export type StockLevel = 'negative' | 'empty' | 'low' | 'ok';

/** A product that is made to order has no stock of its own, so it is always 'ok'. */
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

export const costOf = (quantity: number, unitCost: number): number => roundToCents(quantity * unitCost);

export const pendingQuantity = ({
  quantityOrdered,
  quantityReceived,
}: Pick<PurchaseOrderItem, 'quantityOrdered' | 'quantityReceived'>): number =>
  Math.max(0, roundQuantity(quantityOrdered - quantityReceived));

/** Reads the lines of a stock count. They are stored as JSON in its column `notes`. */
export const countLines = ({ notes }: Pick<StockCount, 'notes'>): StockCountLine[] =>
  recordsOf(parseJson(notes)) as unknown as StockCountLine[];

export const STOCK_OPERATIONS: Readonly<Record<StockMovementType, string>> = {
  sale: 'Venda Direta',
  purchase: 'Entrada por Compra',
  recipe_consumption: 'Consumo Ficha Técnica',
  count_adjustment: 'Ajuste de Balanço',
  adjustment_in: 'Ajuste Manual Entrada',
  adjustment_out: 'Ajuste Manual Saída',
  sale_cancel: 'Venda Cancelada',
};
