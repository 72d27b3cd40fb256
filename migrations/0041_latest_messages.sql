ALTER TABLE `conversations` ADD `last_message_id` integer;
--> statement-breakpoint
UPDATE `conversations` SET `last_message_id` = (SELECT max(`id`) FROM `messages` WHERE `conversation_id` = `conversations`.`id`);
--> statement-breakpoint
CREATE INDEX `conversations_last_message_id` ON `conversations` (`last_message_id`);
