/*
 * Checks that an error in the reader's worker thread reaches the caller as a rejected query, with
 * the original message in `cause`.
 */
import { rmSync } from 'node:fs';

import { orders } from '@shared/db/schema';
import { expect, test } from 'vitest';

import { userDataFolder } from '../config/paths';
import { reader } from './reader';

test('a report’s query fails if the folder with the database has been deleted', async () => {
  rmSync(userDataFolder, { recursive: true, force: true });
  await expect(reader.select().from(orders)).rejects.toMatchObject({
    cause: { message: expect.stringContaining('directory does not exist') },
  });
});
