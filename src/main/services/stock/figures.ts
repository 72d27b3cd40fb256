import { db } from '@main/db';
import { reader } from '@main/db/reader';
import type { StockDashboard, StockTurnover } from '@shared/channels/stock';
import { products, purchaseOrders, stockMovements } from '@shared/db/schema';
import type { StockPeriod } from '@shared/schemas/stock';
import { sumMoney } from '@shared/utils/money';
import { referenceCost, stockLevel } from '@shared/utils/stock';
import { and, eq } from 'drizzle-orm';

import { isWithin } from '../finance/period';
import { sumOf } from '../finance/sales';
import { consumedCost, isConsumption } from './consumption';
import { isMadeToOrder } from './made-to-order';
import { analysedPeriod } from './period';

export async function getStockDashboard(): Promise<StockDashboard> {
  const shelf = readShelf();
  const count = (...levels: string[]) => shelf.filter((product) => levels.includes(stockLevel(product))).length;
  const [cmv, monthlyPurchases] = await Promise.all([getCMV(), purchasedThisMonth()]);
  return {
    controlledProducts: shelf.length,
    lowStockProducts: count('low'),
    outOfStockProducts: count('empty', 'negative'),
    inventoryValue: valueOf(shelf.filter(({ stockQuantity }) => stockQuantity > 0)),
    cmv,
    monthlyPurchases,
  };
}

/** The cost of goods sold (in Portuguese "CMV") in a period, in reais. */
export async function getCMV(request?: StockPeriod): Promise<number> {
  const [used] = await reader
    .select({ cost: consumedCost })
    .from(stockMovements)
    .where(and(isWithin(analysedPeriod(request), stockMovements.createdAt), isConsumption));
  return used!.cost;
}

/** The screen asks for the last 30 days only. For any other period, `daysToSell` would be wrong. */
const DAYS_IN_PERIOD = 30;

export async function getStockTurnover(request?: StockPeriod): Promise<StockTurnover> {
  const cmv = await getCMV(request);
  const inventoryValue = valueOf(readShelf());
  const turnover = cmv / Math.max(1, inventoryValue);
  const daysToSell = turnover > 0 ? DAYS_IN_PERIOD / turnover : 0;
  return { cmv, inventoryValue, turnover, daysInPeriod: DAYS_IN_PERIOD, daysToSell };
}

type ShelfProduct = ReturnType<typeof readShelf>[number];

const readShelf = () =>
  db
    .select({
      stockQuantity: products.stockQuantity,
      minStockThreshold: products.minStockThreshold,
      avgCostPrice: products.avgCostPrice,
      costPrice: products.costPrice,
      isMadeToOrder,
    })
    .from(products)
    .where(eq(products.manageStock, true))
    .all();

const valueOf = (shelf: ShelfProduct[]): number =>
  sumMoney(shelf.map((product) => product.stockQuantity * referenceCost(product)));

async function purchasedThisMonth(): Promise<number> {
  const today = new Date();
  const start = new Date(today.getFullYear(), today.getMonth(), 1);
  const [purchases] = await reader
    .select({ total: sumOf(purchaseOrders.totalCost) })
    .from(purchaseOrders)
    .where(and(eq(purchaseOrders.status, 'received'), isWithin({ start }, purchaseOrders.receivedAt)));
  return purchases!.total;
}
