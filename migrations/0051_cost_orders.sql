ALTER TABLE `product_suppliers` ADD `cost_order_id` integer REFERENCES purchase_orders(id);
--> statement-breakpoint
UPDATE `product_suppliers` AS link SET `cost_order_id` = (
  SELECT max(invoice.`id`) FROM `purchase_orders` AS invoice JOIN `purchase_order_items` AS item ON item.`purchase_order_id` = invoice.`id`
  WHERE invoice.`supplier_id` = link.`supplier_id` AND item.`product_id` = link.`product_id` AND invoice.`invoice_date` = link.`cost_invoice_date`);
--> statement-breakpoint
-- Those that were cancelled so far hold up no price any more either.
UPDATE `product_suppliers` AS link SET `cost_invoice_date` = (
  SELECT max(`invoice_date`) FROM `purchase_orders` AS invoice JOIN `purchase_order_items` AS item ON item.`purchase_order_id` = invoice.`id`
  WHERE invoice.`supplier_id` = link.`supplier_id` AND item.`product_id` = link.`product_id` AND invoice.`status` <> 'cancelled')
WHERE `cost_order_id` IN (SELECT `id` FROM `purchase_orders` WHERE `status` = 'cancelled');
--> statement-breakpoint
UPDATE `products` SET `cost_invoice_date` = (
  SELECT max(`invoice_date`) FROM `purchase_orders` AS invoice JOIN `purchase_order_items` AS item ON item.`purchase_order_id` = invoice.`id`
  WHERE item.`product_id` = `products`.`id` AND item.`quantity_received` > 0 AND invoice.`status` <> 'cancelled')
WHERE `cost_invoice_date` IS NOT NULL;
