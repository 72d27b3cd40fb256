ALTER TABLE `products` ADD `integrations_available` integer DEFAULT 1 NOT NULL;
