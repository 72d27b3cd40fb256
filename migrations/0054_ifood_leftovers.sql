-- Until now, one bit stood for the code, the category, the place and options that are switched.
UPDATE `menu_sync_queue` SET `changed` = `changed` | 480 WHERE `changed` & 32;
--> statement-breakpoint
-- It was only known which dishes have more options at iFood: its menu says which these are.
INSERT OR IGNORE INTO `menu_sync_queue` (`platform`, `entity_type`, `entity_id`, `action`, `changed`, `scheduled_for`)
SELECT 'ifood', 'listing', 0, 'upsert', 4, datetime('now') FROM `settings`
WHERE `key` = 'incomplete_dishes' AND `value` <> '[]';
