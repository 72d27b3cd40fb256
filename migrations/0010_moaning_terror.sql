CREATE TABLE `order_disputes` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`external_dispute_id` text NOT NULL,
	`order_id` text NOT NULL,
	`action` text NOT NULL,
	`status` text DEFAULT 'PENDING' NOT NULL,
	`message` text,
	`alternatives` text,
	`metadata` text,
	`timeout_action` text,
	`expires_at` text,
	`created_at` text DEFAULT (datetime('now')) NOT NULL,
	`updated_at` text DEFAULT (datetime('now')) NOT NULL
);
--> statement-breakpoint
CREATE UNIQUE INDEX `order_disputes_external_dispute_id_unique` ON `order_disputes` (`external_dispute_id`);
