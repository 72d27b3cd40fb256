import { expect, test } from 'vitest';

import { redact, redactText } from './redact';

test('what people type to prove who they are is hidden wherever a request carries it', () => {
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

test('a session token is known by its form, also as a bare argument', () => {
  const token = 'eyJhbGciOiJIUzI1NiJ9.eyJpZCI6MX0.c2lnbmF0dXJl';
  expect(redact(['token', token, `Bearer ${token}`])).toEqual(['token', '[REDACTED]', 'Bearer [REDACTED]']);
});
