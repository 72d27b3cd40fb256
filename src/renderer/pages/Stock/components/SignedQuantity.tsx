import { cn } from '@renderer/lib';
import { formatDecimal } from '@shared/utils/stock';

interface SignedQuantityProps {
  quantity: number;
  unit: string;
}

/** Shows a change of the stock: "+2,5 kg" in green, "-2,5 kg" in red. */
export const SignedQuantity = ({ quantity, unit }: SignedQuantityProps) => (
  <span className={cn('font-semibold whitespace-nowrap', quantity > 0 ? 'text-success' : 'text-danger')}>
    {quantity > 0 && '+'}
    {formatDecimal(quantity)} {unit || 'un'}
  </span>
);
