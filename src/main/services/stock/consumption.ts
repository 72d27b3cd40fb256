import { stockMovements } from '@shared/db/schema';
import { roundToCents } from '@shared/utils/money';
import { roundQuantity } from '@shared/utils/stock';
import { inArray, type SQL, sql } from 'drizzle-orm';

/**
 * True for stock movements that belong to orders: goods that were sold or used, and goods that came back because an
 * order was cancelled. Their sum is what the restaurant has really consumed.
 */
export const isConsumption = inArray(stockMovements.type, ['sale', 'sale_cancel', 'recipe_consumption']);

export const consumedQuantity: SQL<number> = sql<number>`-total(${stockMovements.quantity})`.mapWith(roundQuantity);
export const consumedCost: SQL<number> = sql<number>`-total(${stockMovements.totalCost})`.mapWith(roundToCents);
