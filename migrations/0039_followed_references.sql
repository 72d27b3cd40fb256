CREATE INDEX `orders_conversation_id` ON `orders` (`conversation_id`);
--> statement-breakpoint
CREATE INDEX `orders_waiter_id` ON `orders` (`waiter_id`);
--> statement-breakpoint
CREATE INDEX `push_subscriptions_waiter_id` ON `push_subscriptions` (`waiter_id`);
--> statement-breakpoint
CREATE INDEX `ai_usage_logs_session_id` ON `ai_usage_logs` (`session_id`);
--> statement-breakpoint
CREATE INDEX `cash_movements_category_id` ON `cash_movements` (`category_id`);
--> statement-breakpoint
CREATE INDEX `cash_categories_parent_id` ON `cash_categories` (`parent_id`);
--> statement-breakpoint
CREATE INDEX `financial_records_category_id` ON `financial_records` (`category_id`);
--> statement-breakpoint
CREATE INDEX `stock_counts_category_id` ON `stock_counts` (`category_id`);
