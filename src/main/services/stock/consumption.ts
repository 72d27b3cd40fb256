/*
 * Defines in one place, as parts for queries, which stock movements are consumption and how they
 * add up.
 */
import { stockMovements } from '@shared/db/schema';
import { roundToCents } from '@shared/utils/money';
import { roundQuantity } from '@shared/utils/stock';
import { inArray, type SQL, sql } from 'drizzle-orm';

/**
 * Cancellations belong here so that returned goods offset the sale.
 */
export const isConsumption = inArray(stockMovements.type, ['sale', 'sale_cancel', 'recipe_consumption']);

/**
 * Outgoing quantities are negative, hence the minus sign. SQLite's `total` gives 0 for no rows,
 * where `sum` gives null.
 */
export const consumedQuantity: SQL<number> = sql<number>`-total(${stockMovements.quantity})`.mapWith(roundQuantity);
export const consumedCost: SQL<number> = sql<number>`-total(${stockMovements.totalCost})`.mapWith(roundToCents);
