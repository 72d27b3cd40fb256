UPDATE `customers` SET `addresses` = (
  SELECT json_group_array(json(`entry`.`value`)) FROM json_each(`customers`.`addresses`) AS `entry`
  WHERE `entry`.`type` = 'object' AND json_extract(`entry`.`value`, '$.street') IS NOT 'Endereço não informado'
) WHERE `addresses` LIKE '[{%Endereço não informado%' AND json_valid(`addresses`);
