import { cn, formatCurrency } from '@renderer/lib';

/** The text colour for a cash difference: blue for too much money, red for too little, green for none. */
export const differenceColor = (reais: number): string =>
  reais === 0 ? 'text-success' : reais > 0 ? 'text-info' : 'text-danger';

export const Difference = ({ of: reais }: { of: number }) => (
  <span className={cn('font-bold', differenceColor(reais))}>
    {reais > 0 && '+'}
    {formatCurrency(reais)}
  </span>
);
