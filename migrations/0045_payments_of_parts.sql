ALTER TABLE `orders` ADD `payment_id` integer;
