import { expect, test } from 'vitest';

import { archiveName, cardFileName } from './table-cards';

test('the name of the ZIP file with the tables’ QR cards contains the cards’ size and the restaurant’s name', () => {
  expect(archiveName('Pão & Café', '15x10')).toBe('qrcodes_mesas_10x15cm_p_o___caf_.zip');
  expect(archiveName('', '6x6')).toBe('qrcodes_mesas_6x6cm_zarnfood.zip');
});

test('the file name of a table’s QR card contains the table’s number, with at least two digits', () => {
  expect([7, 105].map((number) => cardFileName({ number, label: null }, '15x10'))).toEqual([
    'Totens_Mesas_10x15cm/Mesa_07.png',
    'Totens_Mesas_10x15cm/Mesa_105.png',
  ]);
});
