-- Until now, this one bit stood for the options, the text, the photo and the place.
UPDATE `menu_sync_queue` SET `changed` = `changed` | 60 WHERE `changed` & 4;
