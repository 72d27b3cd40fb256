ALTER TABLE `products` ADD `needs_preparation` integer DEFAULT 1 NOT NULL;
--> statement-breakpoint
ALTER TABLE `products` ADD `manage_stock` integer DEFAULT 0 NOT NULL;
--> statement-breakpoint
ALTER TABLE `products` ADD `stock_quantity` real DEFAULT 0 NOT NULL;
