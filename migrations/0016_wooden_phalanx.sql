CREATE TABLE `product_recipes` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`product_id` integer NOT NULL,
	`ingredient_id` integer NOT NULL,
	`quantity` real NOT NULL,
	`unit` text DEFAULT 'un' NOT NULL,
	`unit_cost` real DEFAULT 0 NOT NULL,
	`total_cost` real DEFAULT 0 NOT NULL,
	`notes` text,
	`sort_order` integer DEFAULT 0 NOT NULL,
	`created_at` text DEFAULT (datetime('now')) NOT NULL,
	`updated_at` text DEFAULT (datetime('now')) NOT NULL,
	FOREIGN KEY (`product_id`) REFERENCES `products`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`ingredient_id`) REFERENCES `products`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE TABLE `product_suppliers` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`product_id` integer NOT NULL,
	`supplier_id` integer NOT NULL,
	`supplier_product_code` text,
	`supplier_product_name` text,
	`unit_cost` real DEFAULT 0 NOT NULL,
	`min_order_quantity` real,
	`lead_time_days` integer,
	`is_preferred` integer DEFAULT 0 NOT NULL,
	`last_purchase_at` text,
	`created_at` text DEFAULT (datetime('now')) NOT NULL,
	`updated_at` text DEFAULT (datetime('now')) NOT NULL,
	FOREIGN KEY (`product_id`) REFERENCES `products`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`supplier_id`) REFERENCES `suppliers`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE TABLE `purchase_order_items` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`purchase_order_id` integer NOT NULL,
	`product_id` integer,
	`item_name` text NOT NULL,
	`item_code` text,
	`item_ean` text,
	`item_ncm` text,
	`item_cfop` text,
	`quantity_ordered` real NOT NULL,
	`quantity_received` real DEFAULT 0 NOT NULL,
	`unit` text DEFAULT 'un' NOT NULL,
	`unit_cost` real NOT NULL,
	`total_cost` real NOT NULL,
	`icms_base` real DEFAULT 0 NOT NULL,
	`icms_value` real DEFAULT 0 NOT NULL,
	`icms_rate` real DEFAULT 0 NOT NULL,
	`icms_st_base` real DEFAULT 0 NOT NULL,
	`icms_st_value` real DEFAULT 0 NOT NULL,
	`ipi_value` real DEFAULT 0 NOT NULL,
	`ipi_rate` real DEFAULT 0 NOT NULL,
	`pis_value` real DEFAULT 0 NOT NULL,
	`cofins_value` real DEFAULT 0 NOT NULL,
	`match_status` text DEFAULT 'unmatched' NOT NULL,
	`created_at` text DEFAULT (datetime('now')) NOT NULL,
	`updated_at` text DEFAULT (datetime('now')) NOT NULL,
	FOREIGN KEY (`purchase_order_id`) REFERENCES `purchase_orders`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`product_id`) REFERENCES `products`(`id`) ON UPDATE no action ON DELETE no action
);
--> statement-breakpoint
CREATE TABLE `purchase_orders` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`supplier_id` integer,
	`source` text DEFAULT 'manual' NOT NULL,
	`status` text DEFAULT 'draft' NOT NULL,
	`invoice_number` text,
	`invoice_series` text,
	`invoice_key` text,
	`invoice_xml` text,
	`invoice_date` text,
	`total_icms` real DEFAULT 0 NOT NULL,
	`total_ipi` real DEFAULT 0 NOT NULL,
	`total_pis` real DEFAULT 0 NOT NULL,
	`total_cofins` real DEFAULT 0 NOT NULL,
	`total_iss` real DEFAULT 0 NOT NULL,
	`total_taxes` real DEFAULT 0 NOT NULL,
	`subtotal` real DEFAULT 0 NOT NULL,
	`discount` real DEFAULT 0 NOT NULL,
	`shipping_cost` real DEFAULT 0 NOT NULL,
	`other_costs` real DEFAULT 0 NOT NULL,
	`total_cost` real DEFAULT 0 NOT NULL,
	`notes` text,
	`received_at` text,
	`received_by` text,
	`created_by` text DEFAULT 'Sistema' NOT NULL,
	`created_at` text DEFAULT (datetime('now')) NOT NULL,
	`updated_at` text DEFAULT (datetime('now')) NOT NULL,
	FOREIGN KEY (`supplier_id`) REFERENCES `suppliers`(`id`) ON UPDATE no action ON DELETE no action
);
--> statement-breakpoint
CREATE TABLE `stock_alerts` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`product_id` integer NOT NULL,
	`type` text NOT NULL,
	`current_stock` real NOT NULL,
	`threshold` real DEFAULT 0 NOT NULL,
	`status` text DEFAULT 'pending' NOT NULL,
	`acknowledged_by` text,
	`acknowledged_at` text,
	`resolved_at` text,
	`created_at` text DEFAULT (datetime('now')) NOT NULL,
	FOREIGN KEY (`product_id`) REFERENCES `products`(`id`) ON UPDATE no action ON DELETE no action
);
--> statement-breakpoint
CREATE TABLE `stock_counts` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`status` text DEFAULT 'draft' NOT NULL,
	`name` text NOT NULL,
	`category_id` integer,
	`total_products` integer DEFAULT 0 NOT NULL,
	`total_divergences` integer DEFAULT 0 NOT NULL,
	`total_adjustment_value` real DEFAULT 0 NOT NULL,
	`started_by` text DEFAULT '' NOT NULL,
	`started_at` text,
	`completed_by` text,
	`completed_at` text,
	`approved_by` text,
	`approved_at` text,
	`notes` text,
	`created_at` text DEFAULT (datetime('now')) NOT NULL,
	`updated_at` text DEFAULT (datetime('now')) NOT NULL,
	FOREIGN KEY (`category_id`) REFERENCES `categories`(`id`) ON UPDATE no action ON DELETE no action
);
--> statement-breakpoint
CREATE TABLE `stock_movements` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`product_id` integer NOT NULL,
	`type` text NOT NULL,
	`quantity` real NOT NULL,
	`previous_stock` real NOT NULL,
	`new_stock` real NOT NULL,
	`unit_cost` real,
	`total_cost` real,
	`order_id` integer,
	`purchase_order_id` integer,
	`supplier_id` integer,
	`stock_count_id` integer,
	`parent_product_id` integer,
	`location_id` integer,
	`reason` text,
	`adjustment_category` text,
	`batch_number` text,
	`expiration_date` text,
	`created_by` text DEFAULT 'Sistema' NOT NULL,
	`created_at` text DEFAULT (datetime('now')) NOT NULL,
	FOREIGN KEY (`product_id`) REFERENCES `products`(`id`) ON UPDATE no action ON DELETE no action,
	FOREIGN KEY (`order_id`) REFERENCES `orders`(`id`) ON UPDATE no action ON DELETE no action,
	FOREIGN KEY (`purchase_order_id`) REFERENCES `purchase_orders`(`id`) ON UPDATE no action ON DELETE no action,
	FOREIGN KEY (`supplier_id`) REFERENCES `suppliers`(`id`) ON UPDATE no action ON DELETE no action
);
--> statement-breakpoint
CREATE TABLE `suppliers` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`name` text NOT NULL,
	`trade_name` text,
	`cnpj` text,
	`ie` text,
	`im` text,
	`phone` text,
	`phone2` text,
	`email` text,
	`contact_name` text,
	`website` text,
	`address_street` text,
	`address_number` text,
	`address_complement` text,
	`address_neighborhood` text,
	`address_city` text,
	`address_state` text,
	`address_zip` text,
	`payment_terms` text,
	`notes` text,
	`active` integer DEFAULT 1 NOT NULL,
	`created_at` text DEFAULT (datetime('now')) NOT NULL,
	`updated_at` text DEFAULT (datetime('now')) NOT NULL
);
--> statement-breakpoint
ALTER TABLE `products` ADD `product_type` text DEFAULT 'finished' NOT NULL;
--> statement-breakpoint
ALTER TABLE `products` ADD `stock_unit` text DEFAULT 'un' NOT NULL;
--> statement-breakpoint
ALTER TABLE `products` ADD `cost_price` real DEFAULT 0 NOT NULL;
--> statement-breakpoint
ALTER TABLE `products` ADD `avg_cost_price` real DEFAULT 0 NOT NULL;
--> statement-breakpoint
ALTER TABLE `products` ADD `min_stock_threshold` real DEFAULT 0 NOT NULL;
--> statement-breakpoint
ALTER TABLE `products` ADD `max_stock_threshold` real DEFAULT 0 NOT NULL;
--> statement-breakpoint
ALTER TABLE `products` ADD `last_stock_update` text;
--> statement-breakpoint
ALTER TABLE `products` ADD `ncm_code` text;
--> statement-breakpoint
ALTER TABLE `products` ADD `ean_barcode` text;
