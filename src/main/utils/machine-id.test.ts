import { expect, test } from 'vitest';

import { idFromRegistry } from './machine-id';

test('ZarnFood gives a Windows computer the same id as earlier versions did, so that stored passwords can still be decrypted', () => {
  const answer =
    '\r\nHKEY_LOCAL_MACHINE\\SOFTWARE\\Microsoft\\Cryptography\r\n    MachineGuid    REG_SZ    1E7BC5F6-9D70-4E4C-8A3E-0F3C9A6D2B11\r\n\r\n';
  expect(idFromRegistry(answer)).toBe('a6fa74ea3c2b44eb11456b481af703f91d9ec19660803e3af1dd7c1cf078bf02');
});
