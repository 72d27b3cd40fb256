import { roundToCents } from '@shared/utils/money';

/** "R$ 1234.50": how the statement, the entries and their lines write money. */
export const formatAmount = (reais: number): string => `R$ ${roundToCents(reais).toFixed(2)}`;
