ALTER TABLE `products` ADD `ninefood_item` text;
--> statement-breakpoint
-- Whether a store's own menu is known said a setting so far. What each dish is there, nothing did.
INSERT OR IGNORE INTO `menu_sync_queue` (`platform`, `entity_type`, `entity_id`, `action`, `changed`, `scheduled_for`)
SELECT 'ninefood', 'listing', 0, 'upsert', 1, datetime('now') WHERE EXISTS (
  SELECT 1 FROM `integrations`
  WHERE `provider` = 'ninefood' AND `merchant_id` <> ''
    AND (`last_sync_at` IS NULL OR json_valid(`settings`) AND json_extract(`settings`, '$.hasOwnMenu'))
) OR EXISTS (
  SELECT 1 FROM `settings`
  WHERE `key` = 'marketplace_former_stores' AND json_valid(`value`) AND json_extract(`value`, '$.ninefood.settings.hasOwnMenu')
);
