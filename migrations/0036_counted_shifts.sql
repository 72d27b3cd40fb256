ALTER TABLE `cash_sessions` ADD `counted_sales` text;
