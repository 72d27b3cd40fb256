ALTER TABLE `cash_sessions` ADD `reconciled_at` text;
--> statement-breakpoint
ALTER TABLE `cash_sessions` ADD `reconciled_by` text;
--> statement-breakpoint
ALTER TABLE `cash_sessions` ADD `reconciled_by_user_id` integer;
--> statement-breakpoint
ALTER TABLE `cash_sessions` ADD `final_cash` real;
--> statement-breakpoint
ALTER TABLE `cash_sessions` ADD `final_card` real;
--> statement-breakpoint
ALTER TABLE `cash_sessions` ADD `final_pix` real;
--> statement-breakpoint
ALTER TABLE `cash_sessions` ADD `final_difference` real;
--> statement-breakpoint
ALTER TABLE `cash_sessions` ADD `final_notes` text;
