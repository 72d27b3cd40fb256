ALTER TABLE `menu_sync_queue` ADD `changed` integer DEFAULT 15 NOT NULL;
