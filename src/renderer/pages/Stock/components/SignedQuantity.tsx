import { cn } from '@renderer/lib';

interface SignedQuantityProps {
  quantity: number;
  unit: string;
}

/** "+2.5 kg" in green, "-2.5 kg" in red. */
export const SignedQuantity = ({ quantity, unit }: SignedQuantityProps) => (
  <span className={cn('font-semibold whitespace-nowrap', quantity > 0 ? 'text-success' : 'text-danger')}>
    {quantity > 0 && '+'}
    {quantity} {unit || 'un'}
  </span>
);
