ALTER TABLE `orders` ADD `handshake_validation_type` text;
