ALTER TABLE `conversations` ADD `provider` text DEFAULT 'whatsapp' NOT NULL;
--> statement-breakpoint
ALTER TABLE `conversations` ADD `external_id` text;
