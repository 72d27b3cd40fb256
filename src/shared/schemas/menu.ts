import { z } from 'zod';

import { PRODUCT_TYPES } from '../types/values';
import { flag, money, number, recordId, reference, text, wholeNumber } from './fields';

/*
 * Schemas named `...FormSchema` fill in defaults. Those named `...Columns` don't, so that a change leaves missing
 * fields as they are.
 */

const id = recordId;

const price = money('Preço');
const ifoodPrice = money('Preço iFood').nullish();
const ninefoodPrice = money('Preço 99Food').nullish();
const minSelections = wholeNumber('Mínimo').min(0, 'Mínimo: não pode ser negativo');
const maxSelections = wholeNumber('Máximo').min(1, 'Máximo: deve ser pelo menos 1');
const maxQuantity = wholeNumber('Quantidade máxima').min(1, 'Quantidade máxima: deve ser pelo menos 1');
const preparationTimeMin = wholeNumber('Tempo de preparo').min(0, 'Tempo de preparo: não pode ser negativo');
const productType = z.enum(PRODUCT_TYPES, 'Tipo de produto desconhecido');

const longName = text('Nome').min(2, 'Nome deve ter pelo menos 2 caracteres');

export const categoryFormSchema = z.object({
  name: longName,
  active: flag('Ativa').default(true),
});

export const extraGroupItemFormSchema = z.object({
  id: id.optional(),
  name: text('Nome').min(1, 'Nome obrigatório'),
  price,
  ifoodPrice,
  ninefoodPrice,
  available: flag('Ativo').default(true),
  imagePath: text('Imagem').nullish(),
});

export const extraGroupFormSchema = z.object({
  id: id.optional(),
  name: text('Nome do grupo').min(1, 'Nome do grupo obrigatório'),
  minSelections: minSelections.default(0),
  maxSelections: maxSelections.default(1),
  required: flag('Obrigatório').default(false),
  items: z.array(extraGroupItemFormSchema),
});

export const extraFormSchema = z.object({
  id: id.optional(),
  name: text('Nome').min(1, 'Nome obrigatório'),
  price,
  ifoodPrice,
  ninefoodPrice,
  maxQuantity: maxQuantity.default(1),
  available: flag('Ativo').default(true),
  imagePath: text('Imagem').nullish(),
});

export const productFormSchema = z.object({
  name: longName,
  description: text('Descrição').optional(),
  price,
  ifoodPrice,
  ninefoodPrice,
  categoryId: number('Categoria'),
  preparationTimeMin: preparationTimeMin.default(15),
  externalCode: text('Código PDV').optional(),
  imagePath: text('Imagem').optional(),
  available: flag('Disponível').default(true),
  needsPreparation: flag('Preparo Cozinha').default(true),
  manageStock: flag('Controlar Estoque').default(false),
  stockQuantity: number('Qtd em estoque').default(0),
  productType: productType.default('finished'),
  stockUnit: text('Unidade de medida').default('un'),
  costPrice: money('Preço de custo').default(0),
  minStockThreshold: number('Estoque mínimo').default(0),
  maxStockThreshold: number('Estoque máximo').default(0),
  ncmCode: text('Código NCM').optional(),
  eanBarcode: text('Código EAN').optional(),
  extraGroups: z.array(extraGroupFormSchema).default([]),
  extras: z.array(extraFormSchema).default([]),
});

export const categoryColumns = z.object({
  name: text('Nome da categoria'),
  description: text('Descrição').nullish(),
  sortOrder: wholeNumber('Ordem').optional(),
  active: flag('Ativa').optional(),
  imagePath: text('Imagem').nullish(),
  ifoodCategoryId: text('Categoria no iFood').nullish(),
});

export const extraGroupColumns = z.object({
  name: text('Nome do grupo'),
  minSelections: minSelections.optional(),
  maxSelections: maxSelections.optional(),
  required: flag('Obrigatório').optional(),
});

export const extraGroupItemColumns = z.object({
  name: text('Nome da opção'),
  price: price.optional(),
  ifoodPrice,
  ninefoodPrice,
  available: flag('Ativo').optional(),
  imagePath: text('Imagem').nullish(),
});

export const extraColumns = z.object({
  ...extraGroupItemColumns.shape,
  name: text('Nome do adicional'),
  maxQuantity: maxQuantity.optional(),
});

export const productColumns = z.object({
  categoryId: reference('Escolha uma categoria'),
  name: text('Nome do produto'),
  description: text('Descrição').nullish(),
  price,
  ifoodPrice,
  ninefoodPrice,
  imagePath: text('Imagem').nullish(),
  available: flag('Disponível').optional(),
  integrationsAvailable: flag('Integrações').optional(),
  externalCode: text('Código PDV').nullish(),
  sortOrder: wholeNumber('Ordem').optional(),
  preparationTimeMin: preparationTimeMin.optional(),
  needsPreparation: flag('Preparo Cozinha').optional(),
  manageStock: flag('Controlar Estoque').optional(),
  stockQuantity: number('Qtd em estoque').optional(),
  productType: productType.optional(),
  stockUnit: text('Unidade de medida').optional(),
  costPrice: money('Preço de custo').optional(),
  minStockThreshold: number('Estoque mínimo').optional(),
  maxStockThreshold: number('Estoque máximo').optional(),
  ncmCode: text('Código NCM').nullish(),
  eanBarcode: text('Código EAN').nullish(),
});

const changeOf = <Shape extends z.core.$ZodShape>(columns: z.ZodObject<Shape>) => columns.partial().extend({ id });

export const categoryChange = changeOf(categoryColumns);
export const productChange = changeOf(productColumns);
export const extraGroupChange = changeOf(extraGroupColumns);
export const extraGroupItemChange = changeOf(extraGroupItemColumns);

export const newExtraGroup = extraGroupColumns.extend({ productId: id });
export const newExtraGroupItem = extraGroupItemColumns.extend({ groupId: id });

const removed = z.literal(true).optional();
/** A product's option groups and extras. Entries without an `id` are new, and those with `removed` are deleted. */
const nestedLists = {
  extraGroups: z
    .array(
      extraGroupColumns.partial().extend({
        id: id.nullish(),
        removed,
        items: z.array(extraGroupItemColumns.partial().extend({ id: id.nullish(), removed })).nullish(),
      }),
    )
    .nullish(),
  extras: z.array(extraColumns.partial().extend({ id: id.nullish(), removed })).nullish(),
};

export const newProduct = productColumns.extend(nestedLists);
export const productWithOptionsChange = productChange.extend(nestedLists);

export const sortOrders = z.array(z.object({ id, sortOrder: wholeNumber('Ordem') }));

/** These two requests put a whole category or some products on sale or off sale. */
export const categoryStatus = z.object({ categoryId: id, active: flag('Ativa') });
export const productsStatus = z.object({ productIds: z.array(id).default([]), active: flag('Disponível') });

/** A dish that the AI has read from a photo of a menu, after staff have checked it. */
export const menuImportItem = z.object({
  categoryName: text('Categoria').min(1, 'Há um item sem categoria'),
  name: text('Nome').min(1, 'Há um item sem nome'),
  description: text('Descrição').nullish(),
  price,
  needsPreparation: flag('Preparo Cozinha').nullish(),
});

export type CategoryFormValues = z.output<typeof categoryFormSchema>;
export type ProductFormValues = z.output<typeof productFormSchema>;

export type NewCategory = z.input<typeof categoryColumns>;
export type CategoryChange = z.input<typeof categoryChange>;
export type NewProduct = z.input<typeof newProduct>;
export type ProductChange = z.input<typeof productChange>;
export type ProductWithOptionsChange = z.input<typeof productWithOptionsChange>;
export type NewExtraGroup = z.input<typeof newExtraGroup>;
export type ExtraGroupChange = z.input<typeof extraGroupChange>;
export type NewExtraGroupItem = z.input<typeof newExtraGroupItem>;
export type ExtraGroupItemChange = z.input<typeof extraGroupItemChange>;
export type SortOrder = z.input<typeof sortOrders>[number];
export type MenuImportItem = z.input<typeof menuImportItem>;
