ALTER TABLE `restaurants` ADD `address_complement` text;
