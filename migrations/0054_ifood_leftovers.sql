-- Until now, one bit stood for the code, the category and the place.
UPDATE `menu_sync_queue` SET `changed` = `changed` | 192 WHERE `changed` & 32;
