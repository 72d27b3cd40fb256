import { expect, test } from 'vitest';

import { whenFree } from './files';

const failure = (code: string) => Object.assign(new Error(code), { code });

test('an action on a file that is in use is repeated, but any other error is thrown at once', async () => {
  const failures = [failure('EBUSY'), failure('EPERM')];
  const rename = () => {
    const next = failures.shift();
    if (next) throw next;
    return 'renamed';
  };
  expect(await whenFree(rename)).toBe('renamed');
  failures.push(failure('ENOSPC'), failure('EBUSY'));
  await expect(whenFree(rename)).rejects.toThrow('ENOSPC');
  expect(failures).toHaveLength(1);
});
