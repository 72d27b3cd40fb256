/** "R$ 12.50", and "R$ 0.0185" where a cent is too coarse: for a gram, or for what an invoice divides. */
export function formatUnitCost(cost: number): string {
  const [, decimals = ''] = String(Number(cost.toFixed(4))).split('.');
  return `R$ ${cost.toFixed(Math.max(2, decimals.length))}`;
}
