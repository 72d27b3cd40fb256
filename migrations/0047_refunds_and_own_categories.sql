ALTER TABLE `cash_movements` ADD `dispute_id` text;--> statement-breakpoint
ALTER TABLE `cash_categories` ADD `automatic` integer DEFAULT false NOT NULL;--> statement-breakpoint
UPDATE `cash_categories` SET `automatic` = true WHERE `name` IN ('Reembolso iFood', 'Receita iFood', 'Receita 99Food', 'Vendas PDV / Caixa');
