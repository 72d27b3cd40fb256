ALTER TABLE `product_suppliers` ADD `cost_invoice_date` text;
--> statement-breakpoint
ALTER TABLE `products` ADD `cost_invoice_date` text;
--> statement-breakpoint
UPDATE `product_suppliers` AS link SET `cost_invoice_date` = (
  SELECT max(`invoice_date`) FROM `purchase_orders` AS invoice JOIN `purchase_order_items` AS item ON item.`purchase_order_id` = invoice.`id`
  WHERE invoice.`supplier_id` = link.`supplier_id` AND item.`product_id` = link.`product_id`);
--> statement-breakpoint
UPDATE `products` SET `cost_invoice_date` = (
  SELECT max(`invoice_date`) FROM `purchase_orders` AS invoice JOIN `purchase_order_items` AS item ON item.`purchase_order_id` = invoice.`id`
  WHERE item.`product_id` = `products`.`id` AND item.`quantity_received` > 0);
