import { z } from 'zod';

const amount = z.number().nonnegative();

/** A discount code for customers of the web menu. Fields that ZarnFood doesn't know are kept. */
export const coupon = z.looseObject({
  id: z.string(),
  /** What the customer types to get the discount, such as "NATAL10". */
  code: z.string().min(1),
  type: z.enum(['percentage', 'fixed']),
  /** The discount in per cent or in reais, depending on `type`. */
  value: z.number().positive(),
  /** The smallest order, in reais, for which the code works. 0 means no minimum. */
  minOrder: amount.default(0),
  /** The highest discount that the code gives, in reais. 0 means no limit. */
  maxDiscount: amount.default(0),
  description: z.string().default(''),
  /** The last day on which the code works, such as "2026-12-25". If it is missing, the code doesn't expire. */
  validUntil: z.iso.date().optional(),
  active: z.boolean(),
});
export type DigitalMenuCoupon = z.infer<typeof coupon>;

/** A message that all customers see when they open the web menu. */
export const promotionNotice = z.looseObject({
  id: z.string(),
  title: z.string().min(1),
  message: z.string().min(1),
  type: z.enum(['instant', 'scheduled']),
  /** When the message is first shown, in local time, such as "2026-12-25T18:30". */
  scheduledAt: z.string().optional(),
  expiresAt: z.string().optional(),
  couponCode: z.string().optional(),
  active: z.boolean(),
  createdAt: z.string(),
});
export type DigitalMenuNotice = z.infer<typeof promotionNotice>;
