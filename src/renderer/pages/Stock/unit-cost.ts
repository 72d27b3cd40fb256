const currency = new Intl.NumberFormat('pt-BR', { style: 'currency', currency: 'BRL', maximumFractionDigits: 4 });

/** "R$ 12,50", and "R$ 0,0185" where a cent is too coarse: for a gram, or for what an invoice divides. */
export const formatUnitCost = (cost: number): string => currency.format(cost);
