import { expect, test } from 'vitest';

import { EMPTY_COUPON, EMPTY_NOTICE, hasEnded, isExpired, makeCoupon, makeNotice, problemOfCoupon } from './promotions';

const coupon = makeCoupon({ ...EMPTY_COUPON, code: ' sextou 15 ', value: 12.5 });

test('a coupon gets its code and its text as customers see them', () => {
  expect(coupon).toMatchObject({ code: 'SEXTOU15', description: '12.5% de desconto', active: true });
  expect(coupon).not.toHaveProperty('validUntil');
  expect(makeCoupon({ ...EMPTY_COUPON, code: 'A', type: 'fixed', value: 15 }).description).toBe(
    'R$\u00a015,00 de desconto',
  );
  expect(problemOfCoupon({ ...EMPTY_COUPON, code: 'sextou15' }, [{ ...coupon, active: false }])).toContain('Já existe');
  expect(problemOfCoupon({ ...EMPTY_COUPON, code: 'B', value: null }, [])).toContain('maior que zero');
});

test('a coupon is good to the end of its last day, and a promotion to its minute', () => {
  const until = { ...coupon, validUntil: '2026-12-25' };
  expect([new Date(2026, 11, 25, 23, 59), new Date(2026, 11, 26)].map((now) => isExpired(until, now))).toEqual([
    false,
    true,
  ]);
  const planned = { ...EMPTY_NOTICE, scheduledAt: '2026-12-25T18:00', expiresAt: '2026-12-25T20:00' };
  const notice = makeNotice({ ...planned, type: 'scheduled' });
  expect(hasEnded(notice, new Date(2026, 11, 25, 20, 1))).toBe(true);
  // An instant notice has no end, even if one was typed before its type was changed.
  expect(makeNotice(planned)).not.toHaveProperty('expiresAt');
});
