import { MoneyInput } from '@renderer/ui';
import { formatMoney } from '@shared/utils/money';

import { formatUnitCost } from '../unit-cost';

interface CostInputProps {
  value: number;
  onChange: (cost: number) => void;
  disabled?: boolean;
  'aria-label'?: string;
}

/** What one unit costs. Money is typed to the cent; a finer cost is told in full, and stays until another is typed. */
export const CostInput = (props: CostInputProps) => (
  <div>
    <MoneyInput {...props} />
    {formatUnitCost(props.value) !== formatMoney(props.value) && (
      <p className="text-muted mt-0.5 text-right text-xs">{formatUnitCost(props.value)}</p>
    )}
  </div>
);
