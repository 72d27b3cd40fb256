/*
 * Fills a fresh database with sales for 2018 and expects both results of `countSalesYear` to be
 * equal.
 */
import * as system from '@main/shell/system';
import { freshDatabase } from '@tests/support/database';
import { countSalesYear, storeSalesYear } from '@tests/support/sales-year';
import { expect, test, vi } from 'vitest';

vi.mock('@main/shell/system', { spy: true });
// Local days depend on this zone, and so do the two clock changes within the year.
process.env.TZ = 'America/Sao_Paulo';

test('the register, reports, income statement, payouts and export all show the same sales for a year, to the cent', async () => {
  vi.mocked(system.showInFolder).mockResolvedValue();
  await freshDatabase();
  storeSalesYear(2018, 4000); // summer time ended in February and began in November, both at midnight
  const { read, counted } = await countSalesYear(2018);
  expect(read).toEqual(counted);
});
