ALTER TABLE `orders` ADD `is_paid_ahead` integer DEFAULT false NOT NULL;
--> statement-breakpoint
UPDATE `orders` SET `is_paid_ahead` = 1
WHERE `status` = 'delivered' AND datetime(`created_at`) > datetime('now', '-1 hour')
  AND `order_type` = 'table' AND NOT `is_bill_payment` AND `payment_status` = 'paid'
  AND `ready_at` IS NULL AND `delivered_at` = `updated_at`;
