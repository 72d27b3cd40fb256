ALTER TABLE `orders` ADD `is_ai` integer DEFAULT 0 NOT NULL;
