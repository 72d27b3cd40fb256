ALTER TABLE `extra_group_items` ADD `ninefood_price` real;
--> statement-breakpoint
ALTER TABLE `product_extras` ADD `ninefood_price` real;
--> statement-breakpoint
ALTER TABLE `products` ADD `ninefood_price` real;
