ALTER TABLE `messages` ADD `is_seen_to` integer DEFAULT false NOT NULL;
--> statement-breakpoint
UPDATE `messages` SET `is_seen_to` = true
WHERE `awaits_answer` AND `conversation_id` IN (SELECT `id` FROM `conversations` WHERE `unread_count` = 0);
--> statement-breakpoint
CREATE INDEX `messages_unanswered` ON `messages` (`conversation_id`) WHERE `awaits_answer` AND NOT `is_seen_to`;
