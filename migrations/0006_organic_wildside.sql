ALTER TABLE `orders` ADD `external_cancellation_requested` integer DEFAULT 0 NOT NULL;
--> statement-breakpoint
ALTER TABLE `orders` ADD `external_cancellation_reason` text;
--> statement-breakpoint
ALTER TABLE `orders` ADD `external_cancellation_dispute_id` text;
