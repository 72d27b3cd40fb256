ALTER TABLE `extra_group_items` ADD `image_path` text;
--> statement-breakpoint
ALTER TABLE `product_extras` ADD `image_path` text;
