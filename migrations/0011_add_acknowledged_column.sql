ALTER TABLE `order_disputes` ADD `acknowledged` integer DEFAULT 0 NOT NULL;
