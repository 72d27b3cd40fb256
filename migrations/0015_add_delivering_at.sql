ALTER TABLE `orders` ADD `delivering_at` text;
