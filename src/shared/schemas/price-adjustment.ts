import { z } from 'zod';

import { number, recordId } from './fields';

const adjustment = {
  adjustmentType: z.enum(['fixed', 'percentage', 'equalize'], 'Tipo de reajuste desconhecido'),
  value: number('Valor do reajuste').optional(),
  target: z.string().optional(),
};

const namesValue = ({ adjustmentType, value }: { adjustmentType: string; value?: number }) =>
  adjustmentType === 'equalize' || value !== undefined;
const NO_VALUE = 'Valor do reajuste: informe um número';

export const categoryPricesChange = z.object({ categoryId: recordId, ...adjustment }).refine(namesValue, NO_VALUE);
export const productsPricesChange = z
  .object({ productIds: z.array(recordId).default([]), ...adjustment })
  .refine(namesValue, NO_VALUE);

export type CategoryPricesChange = z.input<typeof categoryPricesChange>;
export type ProductsPricesChange = z.input<typeof productsPricesChange>;
export type PriceAdjustment = Pick<z.output<typeof categoryPricesChange>, keyof typeof adjustment>;
