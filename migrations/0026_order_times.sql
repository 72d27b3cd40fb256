DROP INDEX `orders_status_created_at`;
--> statement-breakpoint
DROP INDEX `orders_created_at`;
--> statement-breakpoint
CREATE INDEX `orders_status_created_at` ON `orders` (`status`,datetime(`created_at`));
--> statement-breakpoint
CREATE INDEX `orders_created_at` ON `orders` (datetime(`created_at`));
--> statement-breakpoint
CREATE INDEX `customers_created_at` ON `customers` (datetime(`created_at`));
--> statement-breakpoint
CREATE INDEX `cash_sessions_status_opened_at` ON `cash_sessions` (`status`,`opened_at`);
