ALTER TABLE `menu_sync_queue` ADD `changed` integer DEFAULT 4 NOT NULL;
