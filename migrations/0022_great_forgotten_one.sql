CREATE TABLE `audit_logs` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`action` text NOT NULL,
	`table_number` integer,
	`details` text NOT NULL,
	`user_name` text,
	`created_at` text DEFAULT (datetime('now')) NOT NULL
);
--> statement-breakpoint
ALTER TABLE `order_items` ADD `paid_quantity` real DEFAULT 0 NOT NULL;
--> statement-breakpoint
ALTER TABLE `order_items` ADD `cancelled_quantity` real DEFAULT 0 NOT NULL;
--> statement-breakpoint
ALTER TABLE `order_items` ADD `cancel_reason` text;
--> statement-breakpoint
ALTER TABLE `orders` ADD `item_cancelled_alert` integer DEFAULT 0 NOT NULL;
