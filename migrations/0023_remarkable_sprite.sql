CREATE TABLE `menu_sync_queue` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`platform` text NOT NULL,
	`entity_type` text NOT NULL,
	`entity_id` integer DEFAULT 0 NOT NULL,
	`action` text NOT NULL,
	`status` text DEFAULT 'pending' NOT NULL,
	`attempts` integer DEFAULT 0 NOT NULL,
	`version` integer DEFAULT 1 NOT NULL,
	`last_error` text,
	`scheduled_for` text NOT NULL
);
--> statement-breakpoint
CREATE UNIQUE INDEX `unq_sync_target` ON `menu_sync_queue` (`platform`,`entity_type`,`entity_id`);
