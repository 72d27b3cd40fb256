import { Refusal } from '@main/utils/errors';
import { extractJson } from '@main/utils/json-parser';
import type { OrderDraft } from '@shared/channels/ai';
import type { NewOrderLine } from '@shared/channels/orders';
import type { Restaurant } from '@shared/types/records';
import { readWrittenMoney, roundToCents, sumMoney } from '@shared/utils/money';
import { linesTotal } from '@shared/utils/order-totals';
import { plain } from '@shared/utils/search';
import { z } from 'zod';

import { isSamePlace } from '../customers/addresses';
import { loggerService } from '../logger.service';
import { asOnTheMenu } from './menu-lines';
import { feeOf, usualType } from './prompt-builder';
import { draftAddress } from './session';

/** An amount of money. The model writes it as a number or as text, such as "R$ 12,50". */
const amount = z
  .union([z.number(), z.string().transform(readWrittenMoney)])
  .transform((reais) => Math.max(0, roundToCents(reais)))
  .catch(0);
/** The quantity of a dish or an extra. The model may write 0.4 or -1, so the number is rounded, and is at least 1. */
const quantity = z.coerce
  .number()
  .transform((wanted) => Math.max(1, Math.round(wanted)))
  .catch(1);
const words = z.string().trim().min(1).optional().catch(undefined);

const wantedExtra = z.object({ name: z.string().min(1).catch('Adicional'), price: amount, quantity });
const wantedLine = z.object({
  productId: z.coerce.number().int().positive(),
  quantity,
  notes: z.string().catch(''),
  extras: z.array(wantedExtra).catch([]),
});

const aiReply = z.object({
  /** The text that the customer gets. If it is empty, they get no answer. Only the action `NONE` allows that. */
  message: z.string().trim(),
  action: z.enum(['PLACE_ORDER', 'CANCEL_ORDER', 'TRANSFER_TO_HUMAN', 'NONE']).catch('NONE'),
  actionData: z.object({ reason: words }).optional().catch(undefined),
  orderData: z
    .object({
      /** All dishes of the order. Without this list the cart stays as it is, and an empty list empties it. */
      items: z.array(z.unknown()).optional().catch(undefined),
      orderType: z.enum(['delivery', 'pickup']).optional().catch(undefined),
      address: draftAddress.optional().catch(undefined),
      paymentMethod: words,
      changeFor: z
        .unknown()
        .transform((given) => (given == null || given === '' ? undefined : amount.parse(given)))
        .optional(),
      customerName: words,
    })
    .optional()
    .catch(undefined),
});
export type AiReply = z.output<typeof aiReply>;

export function readReply(text: string): AiReply {
  const reply = aiReply.safeParse(extractJson(text));
  if (!reply.success || (!reply.data.message && reply.data.action !== 'NONE'))
    throw new Refusal('A resposta da IA veio sem mensagem para o cliente.');
  return reply.data;
}

export interface UpdatedDraft extends OrderDraft {
  /** True if the AI's reply names a dish that isn't on ZarnFood's menu. The draft then has no line for it. */
  lacksLines: boolean;
}

export function understand(
  { orderData = {} }: AiReply,
  before: Partial<OrderDraft>,
  restaurant: Restaurant | undefined,
): UpdatedDraft {
  const ordered = (before.orderId && before.items) || [];
  const items = orderData.items?.flatMap((wanted) => orderLineFor(wanted, ordered)) ?? before.items ?? [];
  const orderType = orderData.orderType ?? before.orderType ?? usualType(restaurant);
  const subtotal = linesTotal(items);
  const deliveryFee = feeOf(orderType, restaurant);
  return {
    orderId: before.orderId ?? null,
    items,
    orderType,
    address: isGiven(orderData.address) ? orderData.address : (before.address ?? null),
    paymentMethod: orderData.paymentMethod ? paymentCodeOf(orderData.paymentMethod) : (before.paymentMethod ?? null),
    changeFor: orderData.changeFor ?? before.changeFor ?? null,
    subtotal,
    deliveryFee,
    total: sumMoney([subtotal, deliveryFee]),
    lacksLines: (orderData.items?.length ?? 0) > items.length,
  };
}

export function beginsOrder({ orderData = {} }: AiReply, told: OrderDraft): boolean {
  const { items = [], orderType = told.orderType, address, paymentMethod = told.paymentMethod ?? '' } = orderData;
  return (
    items.length > 0 ||
    orderType !== told.orderType ||
    plain(paymentMethod) !== plain(told.paymentMethod ?? '') ||
    (isGiven(address) && !isSamePlace(address, told.address))
  );
}

const isGiven = (address: z.output<typeof draftAddress> | undefined): address is z.output<typeof draftAddress> =>
  Object.values(address ?? {}).some(Boolean);

function orderLineFor(wanted: unknown, ordered: NewOrderLine[]): NewOrderLine[] {
  const said = wantedLine.safeParse(wanted).data;
  const line = said && asOnTheMenu({ ...said, productName: '', unitPrice: 0 }, ordered);
  if (!line) loggerService.warn('AI', 'A IA citou um produto que não existe', wanted);
  return line ? [line] : [];
}

const PAYMENT_CODE = /^(cash|pix|credit|debit|card_delivery|voucher)$/;

/** The first pattern that fits counts: "cartão de débito" is debit, and just "cartão" is credit. */
const PAYMENT_WORDS: [RegExp, string][] = [
  [/\bpix\b/, 'pix'],
  [/debito/, 'debit'],
  [/credito|cartao|maquininha/, 'credit'],
  [/dinheiro|especie/, 'cash'],
  [/\bvale\b|voucher/, 'voucher'],
];

export function paymentCodeOf(method: string): string {
  const said = plain(method);
  if (PAYMENT_CODE.test(said)) return said;
  const [, code] = PAYMENT_WORDS.find(([pattern]) => pattern.test(said)) ?? [];
  return code ?? method;
}
