import { cn, formatCurrency } from '@renderer/lib';

/** More money than expected is blue, less is red. */
export const differenceColor = (reais: number): string =>
  reais === 0 ? 'text-success' : reais > 0 ? 'text-info' : 'text-danger';

export const Difference = ({ of: reais }: { of: number }) => (
  <span className={cn('font-bold', differenceColor(reais))}>
    {reais > 0 && '+'}
    {formatCurrency(reais)}
  </span>
);
