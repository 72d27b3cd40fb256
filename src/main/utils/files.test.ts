import { expect, test, vi } from 'vitest';

import { whenFree } from './files';

const failure = (code: string) => Object.assign(new Error(code), { code });

test('if a file can’t be renamed because it is in use, ZarnFood tries again until it succeeds', async () => {
  const failures = [failure('EBUSY'), failure('EPERM')];
  const rename = () => {
    const next = failures.shift();
    if (next) throw next;
    return 'renamed';
  };
  expect(await whenFree(rename)).toBe('renamed');
});

test('if a file can’t be renamed because the disk is full, ZarnFood doesn’t try again', async () => {
  const rename = vi.fn<() => void>(() => {
    throw failure('ENOSPC');
  });
  await expect(whenFree(rename)).rejects.toThrow('ENOSPC');
  expect(rename).toHaveBeenCalledOnce();
});
