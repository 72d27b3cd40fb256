import { MoneyInput, type MoneyInputProps } from '@renderer/ui';
import { formatMoney } from '@shared/utils/money';

import { formatUnitCost } from '../unit-cost';

/** What one unit costs. Money is typed to the cent; a finer cost is told in full, and stays until another is typed. */
export const CostInput = (props: MoneyInputProps) => (
  <div>
    <MoneyInput {...props} />
    {props.value !== null && formatUnitCost(props.value) !== formatMoney(props.value) && (
      <p className="text-muted mt-0.5 text-right text-xs">{formatUnitCost(props.value)}</p>
    )}
  </div>
);
