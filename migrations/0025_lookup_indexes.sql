CREATE INDEX `orders_status_created_at` ON `orders` (`status`,`created_at`);
--> statement-breakpoint
CREATE INDEX `orders_created_at` ON `orders` (`created_at`);
--> statement-breakpoint
CREATE INDEX `orders_cash_session_id` ON `orders` (`cash_session_id`);
--> statement-breakpoint
CREATE INDEX `orders_customer_id` ON `orders` (`customer_id`);
--> statement-breakpoint
CREATE INDEX `orders_external_id` ON `orders` (`external_id`);
--> statement-breakpoint
CREATE INDEX `orders_table_number_status` ON `orders` (`table_number`,`status`);
--> statement-breakpoint
CREATE INDEX `order_items_order_id` ON `order_items` (`order_id`);
--> statement-breakpoint
CREATE INDEX `order_items_product_id` ON `order_items` (`product_id`);
--> statement-breakpoint
CREATE INDEX `order_item_extras_order_item_id` ON `order_item_extras` (`order_item_id`);
--> statement-breakpoint
CREATE INDEX `products_category_id` ON `products` (`category_id`);
--> statement-breakpoint
CREATE INDEX `product_extra_groups_product_id` ON `product_extra_groups` (`product_id`);
--> statement-breakpoint
CREATE INDEX `extra_group_items_group_id` ON `extra_group_items` (`group_id`);
--> statement-breakpoint
CREATE INDEX `product_extras_product_id` ON `product_extras` (`product_id`);
--> statement-breakpoint
CREATE INDEX `product_recipes_product_id` ON `product_recipes` (`product_id`);
--> statement-breakpoint
CREATE INDEX `product_recipes_ingredient_id` ON `product_recipes` (`ingredient_id`);
--> statement-breakpoint
CREATE INDEX `stock_movements_product_id_created_at` ON `stock_movements` (`product_id`,`created_at`);
--> statement-breakpoint
CREATE INDEX `stock_movements_order_id` ON `stock_movements` (`order_id`);
--> statement-breakpoint
CREATE INDEX `stock_alerts_product_id` ON `stock_alerts` (`product_id`);
--> statement-breakpoint
CREATE INDEX `cash_movements_session_id` ON `cash_movements` (`session_id`);
--> statement-breakpoint
CREATE INDEX `cash_movements_order_id` ON `cash_movements` (`order_id`);
--> statement-breakpoint
CREATE INDEX `financial_record_items_record_id` ON `financial_record_items` (`record_id`);
--> statement-breakpoint
CREATE INDEX `financial_record_items_order_id` ON `financial_record_items` (`order_id`);
--> statement-breakpoint
CREATE INDEX `conversations_customer_id` ON `conversations` (`customer_id`);
--> statement-breakpoint
CREATE INDEX `messages_conversation_id` ON `messages` (`conversation_id`);
--> statement-breakpoint
CREATE INDEX `order_dispute_events_dispute_id` ON `order_dispute_events` (`dispute_id`);
--> statement-breakpoint
CREATE INDEX `purchase_order_items_purchase_order_id` ON `purchase_order_items` (`purchase_order_id`);
--> statement-breakpoint
CREATE INDEX `purchase_order_items_product_id` ON `purchase_order_items` (`product_id`);
--> statement-breakpoint
CREATE INDEX `product_suppliers_product_id` ON `product_suppliers` (`product_id`);
--> statement-breakpoint
CREATE INDEX `product_suppliers_supplier_id` ON `product_suppliers` (`supplier_id`);
