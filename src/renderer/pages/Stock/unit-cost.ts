const currency = new Intl.NumberFormat('pt-BR', { style: 'currency', currency: 'BRL', maximumFractionDigits: 4 });

/** Formats the cost of one unit as "R$ 12,50", with up to 4 decimals if needed: a gram may cost "R$ 0,0185". */
export const formatUnitCost = (cost: number): string => currency.format(cost);
