import type { DigitalMenuCoupon, DigitalMenuNotice } from '@shared/schemas/promotions';
import { formatMoney } from '@shared/utils/money';

export type CouponDraft = Pick<DigitalMenuCoupon, 'code' | 'type' | 'minOrder' | 'maxDiscount' | 'description'> & {
  value: number | null;
  /** The last day on which the coupon is valid. Empty if it never expires. */
  validUntil: string;
};

export const EMPTY_COUPON: CouponDraft = {
  code: '',
  type: 'percentage',
  value: 10,
  minOrder: 0,
  maxDiscount: 0,
  description: '',
  validUntil: '',
};

export type NoticeDraft = Pick<DigitalMenuNotice, 'title' | 'message' | 'type'> &
  Record<'scheduledAt' | 'expiresAt' | 'couponCode', string>;

export const EMPTY_NOTICE: NoticeDraft = {
  title: '',
  message: '',
  type: 'instant',
  scheduledAt: '',
  expiresAt: '',
  couponCode: '',
};

export const normalizeCouponCode = (typed: string): string => typed.toUpperCase().replaceAll(/\s/g, '');

/** True if the coupon has expired. It is valid until the end of its last day in local time. */
export const isExpired = ({ validUntil }: DigitalMenuCoupon, now = new Date()): boolean =>
  Boolean(validUntil) && now > new Date(`${validUntil}T23:59:59`);

export const hasEnded = ({ type, expiresAt }: DigitalMenuNotice, now = new Date()): boolean =>
  type !== 'instant' && Boolean(expiresAt) && now > new Date(expiresAt!);

/** The discount as text: "12.5%" or "R$ 15,00". */
export const discountOf = ({ type, value }: Pick<DigitalMenuCoupon, 'type' | 'value'>): string =>
  type === 'percentage' ? `${value}%` : formatMoney(value);

/** Why the coupon can't be created yet, as a message for the user. Undefined if it can. */
export function problemOfCoupon({ code, value }: CouponDraft, coupons: DigitalMenuCoupon[]): string | undefined {
  if (!normalizeCouponCode(code)) return 'Informe o código do cupom';
  if (coupons.some((coupon) => coupon.code.toUpperCase() === normalizeCouponCode(code))) {
    return 'Já existe um cupom cadastrado com este código!';
  }
  return value ? undefined : 'Informe um valor de desconto maior que zero';
}

export function makeCoupon({ validUntil, ...draft }: CouponDraft, now = new Date()): DigitalMenuCoupon {
  const value = draft.value ?? 0;
  return {
    id: String(now.getTime()),
    code: normalizeCouponCode(draft.code),
    type: draft.type,
    value,
    minOrder: draft.minOrder,
    maxDiscount: draft.maxDiscount,
    description: draft.description.trim() || `${discountOf({ type: draft.type, value })} de desconto`,
    ...(validUntil && { validUntil }),
    active: true,
  };
}

export function problemOfNotice({ title, message, type, scheduledAt }: NoticeDraft): string | undefined {
  if (!title.trim()) return 'Informe o título da notificação';
  if (!message.trim()) return 'Informe a mensagem da notificação';
  return type === 'scheduled' && !scheduledAt ? 'Informe a data e hora de agendamento' : undefined;
}

export function makeNotice(draft: NoticeDraft, now = new Date()): DigitalMenuNotice {
  const { type, scheduledAt, expiresAt } = draft;
  return {
    id: `notif_${now.getTime()}`,
    title: draft.title.trim(),
    message: draft.message.trim(),
    type,
    ...(type === 'scheduled' && { scheduledAt, ...(expiresAt && { expiresAt }) }),
    ...(draft.couponCode && { couponCode: draft.couponCode }),
    active: true,
    createdAt: now.toISOString(),
  };
}
