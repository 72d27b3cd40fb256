CREATE TABLE `financial_record_items` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`record_id` integer NOT NULL,
	`order_id` integer,
	`gross_amount` real NOT NULL,
	`commission_fee` real DEFAULT 0 NOT NULL,
	`online_payment_fee` real DEFAULT 0 NOT NULL,
	`anticipation_fee` real DEFAULT 0 NOT NULL,
	`net_amount` real NOT NULL,
	`created_at` text DEFAULT (datetime('now')) NOT NULL,
	FOREIGN KEY (`record_id`) REFERENCES `financial_records`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`order_id`) REFERENCES `orders`(`id`) ON UPDATE no action ON DELETE no action
);
--> statement-breakpoint
CREATE TABLE `financial_records` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`type` text NOT NULL,
	`description` text NOT NULL,
	`amount` real NOT NULL,
	`net_amount` real NOT NULL,
	`due_date` text NOT NULL,
	`payment_date` text,
	`status` text DEFAULT 'pending' NOT NULL,
	`category_id` integer,
	`integration_id` text,
	`created_at` text DEFAULT (datetime('now')) NOT NULL,
	`updated_at` text DEFAULT (datetime('now')) NOT NULL,
	FOREIGN KEY (`category_id`) REFERENCES `cash_categories`(`id`) ON UPDATE no action ON DELETE no action
);
--> statement-breakpoint
ALTER TABLE `cash_categories` ADD `type` text DEFAULT 'expense' NOT NULL;
--> statement-breakpoint
ALTER TABLE `cash_categories` ADD `parent_id` integer REFERENCES cash_categories(id);
--> statement-breakpoint
ALTER TABLE `cash_categories` ADD `show_in_pos` integer DEFAULT 0 NOT NULL;
