import { z } from 'zod';

const amount = z.number().nonnegative();

/** A discount that customers of the web menu ask for by its code. What else is stored with it stays. */
export const coupon = z.looseObject({
  id: z.string(),
  /** In capitals, without blanks. */
  code: z.string().min(1),
  type: z.enum(['percentage', 'fixed']),
  /** Percent or reais. */
  value: z.number().positive(),
  /** 0 takes any order. */
  minOrder: amount.default(0),
  /** 0 is no limit. */
  maxDiscount: amount.default(0),
  description: z.string().default(''),
  /** "2026-12-25": its last day. */
  validUntil: z.iso.date().optional(),
  active: z.boolean(),
});
export type DigitalMenuCoupon = z.infer<typeof coupon>;

/** What the web menu tells everybody who opens it. */
export const promotionNotice = z.looseObject({
  id: z.string(),
  title: z.string().min(1),
  message: z.string().min(1),
  type: z.enum(['instant', 'scheduled']),
  /** "2026-12-25T18:30", by the clock here. */
  scheduledAt: z.string().optional(),
  expiresAt: z.string().optional(),
  couponCode: z.string().optional(),
  active: z.boolean(),
  createdAt: z.string(),
});
export type DigitalMenuNotice = z.infer<typeof promotionNotice>;
