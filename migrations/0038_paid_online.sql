ALTER TABLE `orders` ADD `paid_online` real DEFAULT 0 NOT NULL;
