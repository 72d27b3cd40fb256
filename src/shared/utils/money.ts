/**
 * Rounds an amount in reais to the cent. JavaScript stores 1.005 as 1.00499999, so a tiny amount is added before
 * rounding to get 1.01.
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

/** Formats an amount as "R$ 1.234,50". */
export const formatMoney = (reais: number): string => currency.format(roundToCents(reais));

const typedMoney = new Intl.NumberFormat('pt-BR', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** Formats an amount as "1.234,50", for a field in which staff type money. */
export const formatTypedMoney = (reais: number): string => typedMoney.format(reais);

/** Reads a money field. Its digits are the amount in cents, so "1.234,50" is 1234.5 and "5" is 0.05. */
export const parseTypedMoney = (typed: string): number => Number(typed.replace(/\D/g, '')) / 100;

/** Reads an amount that a customer or the AI has written, such as "R$ 1.049,90", "49,9" or "49.9". */
export function readWrittenMoney(text: string): number {
  const amount = text.replace(/[^\d.,]/g, '');
  return Number(amount.includes(',') ? amount.replaceAll('.', '').replace(',', '.') : amount) || 0;
}
