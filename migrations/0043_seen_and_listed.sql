ALTER TABLE `messages` ADD `is_seen_to` integer DEFAULT false NOT NULL;
--> statement-breakpoint
UPDATE `messages` SET `is_seen_to` = true
WHERE `awaits_answer` AND `conversation_id` IN (SELECT `id` FROM `conversations` WHERE `unread_count` = 0);
--> statement-breakpoint
CREATE INDEX `messages_unanswered` ON `messages` (`conversation_id`) WHERE `awaits_answer` AND NOT `is_seen_to`;
--> statement-breakpoint
-- What marketplaces list was read for the whole menu to follow: that is a change of its own now.
INSERT OR IGNORE INTO `menu_sync_queue` (`platform`, `entity_type`, `entity_id`, `action`)
SELECT `platform`, 'all', 0, 'upsert' FROM `menu_sync_queue` WHERE `entity_type` = 'listing';
