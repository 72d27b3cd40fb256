import { db } from '@main/db';
import { Refusal } from '@main/utils/errors';
import { stockCounts } from '@shared/db/schema';
import type { Product } from '@shared/types/records';
import { countLines, unitsIn } from '@shared/utils/stock';
import { ne, sql } from 'drizzle-orm';

/** Converts a product's quantities and costs to a new stock unit, such as from kg to g. */
export function convertUnit({ id, stockUnit }: Pick<Product, 'id' | 'stockUnit'>, unit: string): void {
  const factor = unitsIn(stockUnit, unit);
  if (!factor || factor === 1) return;
  const waiting = db.select().from(stockCounts).where(ne(stockCounts.status, 'approved')).all();
  const count = waiting.find((each) => countLines(each).some(({ productId }) => productId === id));
  if (count) {
    throw new Refusal(
      `O balanço "${count.name}" tem este item em ${stockUnit}. Aprove o balanço antes de mudar a unidade.`,
    );
  }
  db.run(sql`
    UPDATE products SET
      stock_quantity = round(stock_quantity * ${factor}, 6),
      min_stock_threshold = round(min_stock_threshold * ${factor}, 6),
      max_stock_threshold = round(max_stock_threshold * ${factor}, 6),
      cost_price = cost_price / ${factor}, avg_cost_price = avg_cost_price / ${factor}
    WHERE id = ${id}`);
  db.run(sql`
    UPDATE product_recipes SET quantity = quantity * ${factor}, unit_cost = unit_cost / ${factor}, unit = ${unit}
    WHERE ingredient_id = ${id}`);
  db.run(sql`
    UPDATE stock_movements SET
      quantity = round(quantity * ${factor}, 6), unit_cost = unit_cost / ${factor},
      previous_stock = round(previous_stock * ${factor}, 6), new_stock = round(new_stock * ${factor}, 6)
    WHERE product_id = ${id}`);
  db.run(sql`
    UPDATE product_suppliers SET
      unit_cost = unit_cost / ${factor}, min_order_quantity = min_order_quantity * ${factor}
    WHERE product_id = ${id}`);
  // The new `updated_at` makes ZarnFood refuse quantities from screens that still show the old unit.
  db.run(sql`
    UPDATE purchase_orders SET updated_at = ${new Date().toISOString()}
    WHERE status IN ('draft', 'partial')
      AND id IN (SELECT purchase_order_id FROM purchase_order_items WHERE product_id = ${id})`);
  db.run(sql`
    UPDATE purchase_order_items SET
      quantity_ordered = round(quantity_ordered * ${factor}, 6),
      quantity_received = round(quantity_received * ${factor}, 6),
      unit_cost = unit_cost / ${factor}, unit = ${unit}
    WHERE product_id = ${id} AND lower(unit) = lower(${stockUnit})
      AND purchase_order_id IN (SELECT id FROM purchase_orders WHERE status IN ('draft', 'partial'))`);
}
