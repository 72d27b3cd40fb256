ALTER TABLE `cash_sessions` ADD `counted_card` real;
--> statement-breakpoint
ALTER TABLE `cash_sessions` ADD `counted_pix` real;
