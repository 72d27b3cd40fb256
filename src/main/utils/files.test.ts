import { expect, test, vi } from 'vitest';

import { whenFree } from './files';

const failure = (code: string) => Object.assign(new Error(code), { code });

test('renaming a file that is in use is tried again until it succeeds', async () => {
  const failures = [failure('EBUSY'), failure('EPERM')];
  const rename = () => {
    const next = failures.shift();
    if (next) throw next;
    return 'renamed';
  };
  expect(await whenFree(rename)).toBe('renamed');
});

test('renaming a file isn’t tried again if it fails because the disk is full', async () => {
  const rename = vi.fn<() => void>(() => {
    throw failure('ENOSPC');
  });
  await expect(whenFree(rename)).rejects.toThrow('ENOSPC');
  expect(rename).toHaveBeenCalledOnce();
});
