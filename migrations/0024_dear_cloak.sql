ALTER TABLE `categories` ADD `ifood_category_id` text;
