ALTER TABLE `orders` ADD `is_paid_ahead` integer DEFAULT false NOT NULL;
--> statement-breakpoint
UPDATE `orders` SET `is_paid_ahead` = 1
WHERE `status` = 'delivered' AND datetime(`created_at`) > datetime('now', '-1 hour')
  AND `order_type` = 'table' AND NOT `is_bill_payment` AND `payment_status` = 'paid'
  AND `ready_at` IS NULL AND `delivered_at` = `updated_at`;
--> statement-breakpoint
ALTER TABLE `conversations` ADD `hand_over_reason` text;
--> statement-breakpoint
ALTER TABLE `orders` ADD `payment_id` integer;
--> statement-breakpoint
ALTER TABLE `outbox` DROP COLUMN `last_error`;
--> statement-breakpoint
ALTER TABLE `cash_movements` ADD `dispute_id` text;
--> statement-breakpoint
ALTER TABLE `cash_categories` ADD `automatic` integer DEFAULT false NOT NULL;
--> statement-breakpoint
UPDATE `cash_categories` SET `automatic` = true WHERE `name` IN ('Reembolso iFood', 'Receita iFood', 'Receita 99Food', 'Vendas PDV / Caixa');
