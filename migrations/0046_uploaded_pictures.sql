-- What the web menu has was never noted: it has the pictures of the whole menu.
INSERT OR IGNORE INTO `sent_pictures` (`store`, `picture`, `address`)
SELECT 'cardapio', `image_path`, `image_path` FROM `products`
WHERE `product_type` <> 'ingredient' AND `image_path` LIKE 'media://images/%'
UNION SELECT 'cardapio', `logo_path`, `logo_path` FROM `restaurants` WHERE `logo_path` LIKE 'media://images/%';
