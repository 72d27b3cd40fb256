ALTER TABLE `menu_sync_queue` ADD `changed` integer DEFAULT 7 NOT NULL;
