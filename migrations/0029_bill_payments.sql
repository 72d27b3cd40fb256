ALTER TABLE `orders` ADD `is_bill_payment` integer DEFAULT false NOT NULL;
--> statement-breakpoint
UPDATE `orders` SET `is_bill_payment` = 1
WHERE `order_type` = 'table' AND `payment_status` = 'paid' AND `notes` = 'Pagamento parcial Mesa ' || `table_number`;
--> statement-breakpoint
CREATE INDEX `orders_open_bills` ON `orders` (`table_number`) WHERE `order_type` = 'table' AND `payment_status` = 'pending';
