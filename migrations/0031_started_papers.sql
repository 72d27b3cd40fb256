ALTER TABLE `outbox` ADD `started_at` integer;
