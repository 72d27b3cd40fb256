import { expect, test } from 'vitest';

import { readPrintingRules } from './printing-rules';

test.each([
  [{}, { receipts: 'none', deliveryCopies: 1, kitchen: false }],
  [
    { global_auto_print: 'delivery', global_delivery_print_copies: '2' },
    { receipts: 'delivery', deliveryCopies: 2 },
  ],
  // The layout's quick switches store booleans.
  [
    { global_auto_print: true, global_auto_print_kitchen: true },
    { receipts: 'all', kitchen: true },
  ],
  [
    { global_auto_print: false, global_delivery_print_copies: 0 },
    { receipts: 'none', deliveryCopies: 1 },
  ],
])('%j', (stored, rules) => {
  expect(readPrintingRules(stored)).toMatchObject(rules);
});
