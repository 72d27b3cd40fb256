ALTER TABLE `messages` ADD `external_id` text;
--> statement-breakpoint
CREATE UNIQUE INDEX `messages_external_id_unique` ON `messages` (`external_id`);
--> statement-breakpoint
ALTER TABLE `messages` ADD `awaits_answer` integer DEFAULT 0 NOT NULL;
--> statement-breakpoint
CREATE INDEX `messages_awaiting_answer` ON `messages` (`conversation_id`) WHERE `awaits_answer`;
--> statement-breakpoint
CREATE INDEX `conversations_external_id` ON `conversations` (`external_id`);
