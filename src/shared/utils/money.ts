/**
 * Money is a number of reais. Reals can't hold most cents exactly, so a half cent may arrive as 1.00499999: the small
 * nudge rounds it the way a person would.
 */
export function roundToCents(reais: number): number {
  const cents = Math.round(Math.abs(reais) * 100 + 1e-6);
  return cents === 0 ? 0 : (Math.sign(reais) * cents) / 100;
}

export const sumMoney = (amounts: Iterable<number>): number => {
  let sum = 0;
  for (const amount of amounts) sum += amount;
  return roundToCents(sum);
};

const currency = new Intl.NumberFormat('pt-BR', { style: 'currency', currency: 'BRL' });

/** "R$ 1.234,50" */
export const formatMoney = (reais: number): string => currency.format(roundToCents(reais));

const typedMoney = new Intl.NumberFormat('pt-BR', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** "1.234,50", as it stands in a money field while it is typed. */
export const formatTypedMoney = (reais: number): string => typedMoney.format(reais);

/** What a person typed into a money field: its digits are cents, whatever stands between them. */
export const parseTypedMoney = (typed: string): number => Number(typed.replace(/\D/g, '')) / 100;

/** Out of a text that a model or a customer wrote: "R$ 1.049,90", "49,9" and "49.9" alike. */
export function readWrittenMoney(text: string): number {
  const amount = text.replace(/[^\d.,]/g, '');
  return Number(amount.includes(',') ? amount.replaceAll('.', '').replace(',', '.') : amount) || 0;
}
