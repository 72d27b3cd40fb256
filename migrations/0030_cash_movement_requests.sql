ALTER TABLE `cash_movements` ADD `request_id` text;
--> statement-breakpoint
CREATE UNIQUE INDEX `cash_movements_request_id_unique` ON `cash_movements` (`request_id`);
