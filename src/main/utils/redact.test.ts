import { expect, test } from 'vitest';

import { redact, redactText } from './redact';

test('fields with passwords, PINs, keys and codes are hidden in logs', () => {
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
});

test('fields whose names only contain "pin" or "pass" by chance, such as "passenger", aren’t hidden in logs', () => {
  const harmless = { shippingFee: 5, dining: true, compass: 'N', passenger: 'Ana', openingHours: '{}' };
  expect(redact(harmless)).toEqual(harmless);
});

test('a secret key in a web address is hidden in logs', () => {
  expect(redactText('GET /?chave=abc&page=2')).toBe('GET /?chave=[REDACTED]&page=2');
});

test('a session token is hidden in logs even if no field name marks it as secret', () => {
  const token = 'eyJhbGciOiJIUzI1NiJ9.eyJpZCI6MX0.c2lnbmF0dXJl';
  expect(redact(['token', token, `Bearer ${token}`])).toEqual(['token', '[REDACTED]', 'Bearer [REDACTED]']);
});
