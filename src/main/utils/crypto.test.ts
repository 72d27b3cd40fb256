import { beforeEach, expect, test, vi } from 'vitest';

import { decrypt, encrypt, FieldCipher } from './crypto';

const computer = (readMachineId: () => string, salt = 'salt') =>
  new FieldCipher({ readMachineId, salt, fallback: 'fallback' });

beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}));

test('an encrypted secret can be decrypted on the same computer', () => {
  const stored = encrypt('pão & açaí 🍕');
  expect(stored).toMatch(/^[0-9a-f]{32}:([0-9a-f]{32})+$/);
  expect(decrypt(stored)).toBe('pão & açaí 🍕');
});

test('encrypting the same secret twice gives two different texts', () => {
  expect(encrypt('segredo')).not.toBe(encrypt('segredo'));
});

test('a secret encrypted while the computer’s id is unreadable can still be decrypted once the id is readable', () => {
  let known = false;
  const cipher = computer(() => {
    if (!known) throw new Error('sem permissão');
    return 'balcão';
  });
  const stored = cipher.encrypt('segredo');
  expect(cipher.decrypt(stored)).toBe('segredo');
  known = true;
  expect(cipher.decrypt(stored)).toBe('segredo');
  expect(computer(() => 'balcão').decrypt(cipher.encrypt('outro'))).toBe('outro');
});

test('decrypting a secret on another computer or with another salt gives an empty text', () => {
  const here = computer(() => 'balcão');
  const elsewhere = computer(() => 'escritório');
  const otherSalt = computer(() => 'balcão', 'pimenta');
  for (let attempt = 0; attempt < 1000; attempt++) {
    const stored = here.encrypt('segredo');
    expect([elsewhere.decrypt(stored), otherSalt.decrypt(stored)]).toEqual(['', '']);
  }
});

test.each(['', 'texto claro', 'a:b:c', 'a:b', `${'0'.repeat(32)}:zz`, undefined as unknown as string])(
  'decrypting %j, which was never encrypted, gives an empty text',
  (stored) => expect(decrypt(stored)).toBe(''),
);
