ALTER TABLE `conversations` ADD `hand_over_reason` text;
