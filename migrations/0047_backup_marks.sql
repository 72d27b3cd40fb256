CREATE TABLE `backup_marks` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`mark` text NOT NULL,
	`numbers` text
);
--> statement-breakpoint
CREATE UNIQUE INDEX `backup_marks_mark_unique` ON `backup_marks` (`mark`);
--> statement-breakpoint
-- Backups have had none so far: when the database was begun says whose they are.
INSERT OR IGNORE INTO `backup_marks` (`mark`) SELECT `created_at` FROM `restaurants`;
