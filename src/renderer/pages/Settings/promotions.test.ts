import { expect, test } from 'vitest';

import { EMPTY_COUPON, EMPTY_NOTICE, hasEnded, isExpired, makeCoupon, makeNotice, problemOfCoupon } from './promotions';

const coupon = makeCoupon({ ...EMPTY_COUPON, code: ' sextou 15 ', value: 12.5 });

test('the code of a new coupon is stored in capital letters without spaces', () => {
  expect(coupon).toMatchObject({ code: 'SEXTOU15', active: true });
});

test('if staff type no description for a new coupon, its discount becomes the description', () => {
  expect(coupon.description).toBe('12.5% de desconto');
  const fixed = makeCoupon({ ...EMPTY_COUPON, code: 'A', type: 'fixed', value: 15 });
  expect(fixed.description).toBe('R$\u00a015,00 de desconto');
});

test('a new coupon without a last day never expires', () => {
  expect(coupon).not.toHaveProperty('validUntil');
  expect(isExpired(coupon)).toBe(false);
});

test('two coupons can’t have the same code, even if one of them is switched off', () => {
  expect(problemOfCoupon({ ...EMPTY_COUPON, code: 'sextou15' }, [{ ...coupon, active: false }])).toContain('Já existe');
});

test('a coupon can’t be created without a discount', () => {
  expect(problemOfCoupon({ ...EMPTY_COUPON, code: 'B', value: null }, [])).toContain('maior que zero');
});

test('a coupon is valid until the end of its last day', () => {
  const until = { ...coupon, validUntil: '2026-12-25' };
  expect([new Date(2026, 11, 25, 23, 59), new Date(2026, 11, 26)].map((now) => isExpired(until, now))).toEqual([
    false,
    true,
  ]);
});

const WITH_END = { ...EMPTY_NOTICE, scheduledAt: '2026-12-25T18:00', expiresAt: '2026-12-25T20:00' };

test('a scheduled web menu notice that expires at 20:00 has ended at 20:01', () => {
  const notice = makeNotice({ ...WITH_END, type: 'scheduled' });
  expect(hasEnded(notice, new Date(2026, 11, 25, 20, 1))).toBe(true);
});

test('a web menu notice that is sent immediately has no expiry date, even if staff typed one', () => {
  expect(makeNotice(WITH_END)).not.toHaveProperty('expiresAt');
});
