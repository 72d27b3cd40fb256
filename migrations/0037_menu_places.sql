ALTER TABLE `menu_sync_queue` ADD `can_wait` integer DEFAULT 0 NOT NULL;
--> statement-breakpoint
CREATE TABLE `sent_pictures` (
	`store` text NOT NULL,
	`picture` text NOT NULL,
	`address` text NOT NULL,
	PRIMARY KEY(`store`, `picture`)
);
