import { readInput } from '@main/utils/read-input';
import { type MovementFilters, movementFilters } from '@shared/schemas/stock';
import { parseUtc } from '@shared/utils/dates';
import { STOCK_OPERATIONS } from '@shared/utils/stock';

import { exportTable, type Slices } from '../exported-files';
import { getAllMovements } from './movement-log';

const HEADERS = [
  'Data / Hora',
  'Produto',
  'Operação',
  'Anterior',
  'Variação',
  'Novo Estoque',
  'Unidade',
  'Custo Ref',
  'Responsável',
  'Justificativa',
];

const ROWS_AT_ONCE = 500;

/** Every movement that passes the filters, newest first. Answers the file's path. */
export async function exportMovements(filters?: MovementFilters): Promise<string> {
  return exportTable('movimentacoes', rowsOf(readInput(movementFilters, filters)));
}

async function* rowsOf(filters: NonNullable<MovementFilters>): Slices {
  // What is sold meanwhile would push rows from one slice into the next.
  const { startDate = '2000-01-01', endDate = new Date().toISOString() } = filters;
  yield [HEADERS];
  for (let page = 1; ; page++) {
    const { movements } = await getAllMovements({ ...filters, startDate, endDate, page, limit: ROWS_AT_ONCE });
    if (movements.length === 0) return;
    yield movements.map((movement) => [
      parseUtc(movement.createdAt).toLocaleString('pt-BR'),
      movement.productName,
      STOCK_OPERATIONS[movement.type],
      movement.previousStock,
      movement.quantity,
      movement.newStock,
      movement.productUnit,
      movement.unitCost,
      movement.createdBy,
      movement.reason,
    ]);
  }
}
