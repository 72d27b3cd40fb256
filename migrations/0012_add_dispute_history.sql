CREATE TABLE `order_dispute_events` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`dispute_id` integer NOT NULL,
	`source` text NOT NULL,
	`status` text NOT NULL,
	`message` text,
	`metadata` text,
	`created_at` text DEFAULT (datetime('now')) NOT NULL,
	FOREIGN KEY (`dispute_id`) REFERENCES `order_disputes`(`id`) ON UPDATE no action ON DELETE cascade
);
