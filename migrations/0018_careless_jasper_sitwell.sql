ALTER TABLE `extra_group_items` ADD `ifood_price` real;
--> statement-breakpoint
ALTER TABLE `product_extras` ADD `ifood_price` real;
--> statement-breakpoint
ALTER TABLE `products` ADD `ifood_price` real;
