ALTER TABLE `products` ADD `sold_out` integer DEFAULT false NOT NULL;
--> statement-breakpoint
UPDATE `products` SET `sold_out` = true WHERE NOT `available` AND `manage_stock` AND `stock_quantity` <= 0;
--> statement-breakpoint
CREATE TRIGGER `products_on_sale_again` AFTER UPDATE OF `available` ON `products` WHEN new.`available` AND new.`sold_out`
BEGIN
  UPDATE `products` SET `sold_out` = false WHERE `id` = new.`id`;
END;
--> statement-breakpoint
CREATE TABLE `handled_requests` (
	`request_id` text PRIMARY KEY NOT NULL,
	`handled_at` text DEFAULT (datetime('now')) NOT NULL
);
--> statement-breakpoint
CREATE INDEX `stock_movements_created_at` ON `stock_movements` (datetime(`created_at`));
