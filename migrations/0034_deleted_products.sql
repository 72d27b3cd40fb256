ALTER TABLE `menu_sync_queue` ADD `external_code` text;
