ALTER TABLE `restaurants` ADD `use_cash_control` integer DEFAULT 1 NOT NULL;
--> statement-breakpoint
ALTER TABLE `cash_movements` ADD `cancelled` integer DEFAULT 0 NOT NULL;
--> statement-breakpoint
ALTER TABLE `cash_movements` ADD `cancel_reason` text;
--> statement-breakpoint
ALTER TABLE `cash_sessions` ADD `opened_by_user_id` integer;
--> statement-breakpoint
ALTER TABLE `cash_sessions` ADD `closed_by_user_id` integer;
--> statement-breakpoint
ALTER TABLE `orders` ADD `cash_session_id` integer REFERENCES cash_sessions(id);
