ALTER TABLE `messages` ADD `is_for_people` integer DEFAULT false NOT NULL;
--> statement-breakpoint
UPDATE `messages` SET `is_for_people` = true
WHERE `awaits_answer` AND (`is_seen_to` OR NOT EXISTS (SELECT 1 FROM `restaurants` WHERE `ai_enabled`));
--> statement-breakpoint
UPDATE `conversations` SET `hand_over_reason` = 'unread'
WHERE `hand_over_reason` = 'unanswered' AND NOT EXISTS (SELECT 1 FROM `restaurants` WHERE `ai_enabled`);
