import { beforeEach, expect, test, vi } from 'vitest';

import { decrypt, encrypt, FieldCipher } from './crypto';

const computer = (readMachineId: () => string, salt = 'salt') =>
  new FieldCipher({ readMachineId, salt, fallback: 'fallback' });

beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}));

test('a secret comes back on the same computer, and is never stored twice alike', () => {
  const first = encrypt('pão & açaí 🍕');
  const second = encrypt('pão & açaí 🍕');
  expect(first).toMatch(/^[0-9a-f]{32}:([0-9a-f]{32})+$/);
  expect(second).not.toBe(first);
  expect([decrypt(first), decrypt(second)]).toEqual(['pão & açaí 🍕', 'pão & açaí 🍕']);
});

test('what was stored while the machine had no id is readable once it has one again', () => {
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

test('another computer or another salt reads nothing, however often its padding happens to fit', () => {
  const here = computer(() => 'balcão');
  const elsewhere = computer(() => 'escritório');
  const otherSalt = computer(() => 'balcão', 'pimenta');
  for (let attempt = 0; attempt < 1000; attempt++) {
    const stored = here.encrypt('segredo');
    expect([elsewhere.decrypt(stored), otherSalt.decrypt(stored)]).toEqual(['', '']);
  }
});

test.each(['', 'texto claro', 'a:b:c', 'a:b', `${'0'.repeat(32)}:zz`, undefined as unknown as string])(
  '%j was never encrypted',
  (stored) => expect(decrypt(stored)).toBe(''),
);
