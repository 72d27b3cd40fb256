-- Until now, one bit stood for the code, the category, the place and options that are switched.
UPDATE `menu_sync_queue` SET `changed` = `changed` | 480 WHERE `changed` & 32;
--> statement-breakpoint
-- It was only known which dishes have more options at iFood: its menu says which these are.
INSERT OR IGNORE INTO `menu_sync_queue` (`platform`, `entity_type`, `entity_id`, `action`, `changed`, `scheduled_for`)
SELECT 'ifood', 'listing', 0, 'upsert', 4, datetime('now') FROM `settings`
WHERE `key` = 'incomplete_dishes' AND `value` <> '[]';
--> statement-breakpoint
-- iFood's own paths were taken for pictures. Ours have an address or lie in one of these folders.
CREATE TEMP TABLE `strange` AS SELECT `image_path` FROM (
  SELECT `image_path` FROM `products` UNION SELECT `image_path` FROM `extra_group_items`
  UNION SELECT `image_path` FROM `product_extras`
) WHERE `image_path` LIKE '%/%' AND `image_path` NOT LIKE '%:%' AND `image_path` NOT GLOB '[/\%]*'
  AND substr(`image_path`, 1, instr(`image_path`, '/') - 1) NOT IN ('images', 'products', 'media', 'menu_images');
UPDATE `products` SET `image_path` = NULL WHERE `image_path` IN `strange`;
UPDATE `extra_group_items` SET `image_path` = NULL WHERE `image_path` IN `strange`;
UPDATE `product_extras` SET `image_path` = NULL WHERE `image_path` IN `strange`;
INSERT OR IGNORE INTO `menu_sync_queue` (`platform`, `entity_type`, `action`, `scheduled_for`)
SELECT 'digital_menu', 'all', 'upsert', datetime('now') FROM `strange` LIMIT 1;
DROP TABLE `strange`;
