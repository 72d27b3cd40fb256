-- Where another computer's rows came in beside them, a backup's own had themselves for numbers.
UPDATE `backup_marks` SET `numbers` = '{}' WHERE `numbers` IS NOT NULL
  AND NOT EXISTS (SELECT 1 FROM json_each(`numbers`) AS moved WHERE moved.`value` ->> 0 <> moved.`value` ->> 1);
