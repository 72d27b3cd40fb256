import { db } from '@main/db';
import { products } from '@shared/db/schema';
import { and, ne, sql } from 'drizzle-orm';

import { loggerService } from '../../logger.service';

export function migrateExternalCodes(): void {
  const { externalCode, id, productType } = products;
  try {
    const isBareItemId = sql`length(${externalCode}) = 36 AND instr(${externalCode}, '-') > 0 AND instr(${externalCode}, ':') = 0`;
    const { changes } = db
      .update(products)
      .set({ externalCode: sql`${externalCode} || ':' || ${id} || ':'` })
      .where(and(isBareItemId, ne(productType, 'ingredient')))
      .run();
    if (changes > 0) {
      loggerService.info('IFood', `Migração de externalCode: ${changes} produtos convertidos para o formato composto.`);
    }
  } catch (error) {
    loggerService.warn('IFood', 'Erro na migração de externalCode (não crítico)', error);
  }
}
