import { z } from 'zod';

import { PRODUCT_TYPES, PURCHASE_SOURCES, PURCHASE_STATUSES } from '../types/values';
import { roundToCents } from '../utils/money';
import { count, flag, money, MOST_MONEY, number, reais, recordId, reference, text, time } from './fields';
import { pages, quantity, requestId, unitCost } from './stock';

const note = (field: string) => text(field).nullish();

export const supplierColumns = z.object({
  name: text('Razão social').regex(/\S/, 'Informe o nome do fornecedor'),
  tradeName: note('Nome fantasia'),
  cnpj: note('CNPJ / CPF'),
  ie: note('Inscrição estadual'),
  im: note('Inscrição municipal'),
  phone: note('Telefone'),
  phone2: note('Telefone secundário'),
  email: note('E-mail'),
  contactName: note('Contato'),
  website: note('Website'),
  addressStreet: note('Rua'),
  addressNumber: note('Número'),
  addressComplement: note('Complemento'),
  addressNeighborhood: note('Bairro'),
  addressCity: note('Cidade'),
  addressState: note('Estado'),
  addressZip: note('CEP'),
  paymentTerms: note('Condição de pagamento'),
  notes: note('Observações'),
});
export const supplierChange = supplierColumns.partial().extend({ active: flag('Ativo').optional() });

export const supplierFilters = z
  .object({ search: text('Busca').optional(), activeOnly: flag('Só ativos').default(true).catch(true), ...pages })
  .prefault({});

/**
 * A supplier's terms for one product, such as its price and delivery time. Fields that are left out stay as they are.
 */
export const productLink = z.object({
  supplierProductCode: note('Código no fornecedor'),
  supplierProductName: note('Nome no fornecedor'),
  unitCost: unitCost.optional(),
  minOrderQuantity: quantity('Pedido mínimo', 0).optional(),
  leadTimeDays: count('Prazo de entrega').optional(),
  /** True makes this the product's preferred supplier, in place of the former one. */
  isPreferred: flag('Preferencial').optional(),
});

export const purchaseFilters = z
  .object({
    status: z.enum(PURCHASE_STATUSES, 'Status do pedido desconhecido').nullish(),
    supplierId: recordId.nullish(),
    startDate: time('Início do período').optional(),
    endDate: time('Fim do período').optional(),
    ...pages,
  })
  .prefault({});

export const purchaseLine = z.object({
  /** The id of the stored line that is changed. Missing for a new line. */
  id: recordId.nullish(),
  productId: recordId.nullish(),
  itemName: text('Item').regex(/\S/, 'Há um item sem nome'),
  itemCode: note('Código do item'),
  itemEan: note('Código de barras'),
  quantityOrdered: quantity('Quantidade', 0),
  unit: text('Unidade')
    .nullish()
    .transform((unit) => unit || 'un'),
  unitCost,
});

/** The total in reais. It is negative if the discount is higher than the cost of the goods. */
const total = number('Total')
  .min(-MOST_MONEY, 'Total: valor baixo demais')
  .max(MOST_MONEY, 'Total: valor alto demais')
  .transform(roundToCents);

/** The `updatedAt` that the screen loaded. If the purchase order has changed since then, the request is refused. */
const updatedAt = text('Versão do pedido').optional();

const purchase = z.object({
  supplierId: recordId.nullish(),
  subtotal: reais('Subtotal').optional(),
  discount: reais('Desconto').optional(),
  shippingCost: reais('Frete').optional(),
  otherCosts: reais('Outras despesas').optional(),
  totalCost: total.optional(),
  notes: note('Notas'),
  items: z.array(purchaseLine, 'Informe os itens do pedido'),
});
export const purchaseChange = purchase.extend({ updatedAt });
export const newPurchase = purchase.extend({
  source: z.enum(PURCHASE_SOURCES, 'Origem desconhecida').optional(),
});

export const goodsReceipt = z.object({
  id: recordId,
  items: z.array(
    z.object({
      /** The id of a line of the purchase order. */
      id: recordId,
      /** The quantity that has arrived now, without the quantities that arrived earlier. */
      quantityReceived: quantity('Quantidade recebida', 0),
      unitCost,
    }),
  ),
  updatedAt,
  requestId,
});

export const lineConversion = z.object({
  /** The id of the purchase order. */
  id: recordId,
  lineId: recordId,
  /** How many stock units are in one ordered unit: 12 for a box of 12 bottles. */
  perUnit: quantity('Conteúdo', 0).positive('Conteúdo: valor inválido'),
  updatedAt,
});

export const replenishment = z.array(
  z.object({ productId: recordId, quantity: quantity('Quantidade', 0), unitCost: unitCost.default(0) }),
);

export const invoiceMatches = z.array(
  z.object({
    /** The position of the line on the invoice. The first one is 0. */
    itemIndex: count('Item da nota'),
    productId: recordId.nullish(),
    /** True if a new product must be created from `newProductData`. Only for lines without a `productId`. */
    createNew: flag('Novo produto').optional(),
    newProductData: z
      .object({
        name: text('Nome do produto').optional(),
        categoryId: reference('Escolha uma categoria'),
        price: money('Preço').default(0),
        productType: z.enum(PRODUCT_TYPES, 'Tipo de produto desconhecido').default('ingredient'),
        stockUnit: text('Unidade').optional(),
        minStockThreshold: quantity('Estoque mínimo', 0).default(0),
      })
      .nullish(),
  }),
);

export type NewSupplier = z.input<typeof supplierColumns>;
export type SupplierChange = z.input<typeof supplierChange>;
export type SupplierFilters = z.input<typeof supplierFilters>;
export type ProductLink = z.input<typeof productLink>;
export type PurchaseFilters = z.input<typeof purchaseFilters>;
export type PurchaseChange = z.input<typeof purchaseChange>;
export type NewPurchase = z.input<typeof newPurchase>;
export type GoodsReceipt = z.input<typeof goodsReceipt>;
export type LineConversion = z.input<typeof lineConversion>;
export type Replenishment = z.input<typeof replenishment>;
export type InvoiceMatch = z.input<typeof invoiceMatches>[number];
