import { expect, test } from 'vitest';

import { redact, redactText } from './redact';

test("fields with passwords, PINs and codes are hidden in logs, but similar harmless names aren't", () => {
  const attempt = {
    pin: '1234',
    senha: 'x',
    oldPass: 'x',
    newPass: 'x',
    confirmPin: 'x',
    chave: 'x',
    'Set-Cookie': 'x',
    pickupCode: 'x',
    handover_code: 'x',
  };
  expect(new Set(Object.values(redact(attempt) as object))).toEqual(new Set(['[REDACTED]']));
  const harmless = { shippingFee: 5, dining: true, compass: 'N', passenger: 'Ana', openingHours: '{}' };
  expect(redact(harmless)).toEqual(harmless);
  expect(redactText('GET /?chave=abc&page=2')).toBe('GET /?chave=[REDACTED]&page=2');
});

test('a session token is hidden in logs even without a field name', () => {
  const token = 'eyJhbGciOiJIUzI1NiJ9.eyJpZCI6MX0.c2lnbmF0dXJl';
  expect(redact(['token', token, `Bearer ${token}`])).toEqual(['token', '[REDACTED]', 'Bearer [REDACTED]']);
});
