ALTER TABLE `orders` ADD `request_id` text;
--> statement-breakpoint
CREATE UNIQUE INDEX `orders_request_id_unique` ON `orders` (`request_id`);
