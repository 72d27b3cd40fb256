import { MoneyInput, type MoneyInputProps } from '@renderer/ui';
import { formatMoney } from '@shared/utils/money';

import { formatUnitCost } from '../unit-cost';

/**
 * A field for the cost of one unit. Staff can only type whole cents. A stored cost with more decimals, such as 0.0185
 * reais for a gram, is also shown in full below the field.
 */
export const CostInput = (props: MoneyInputProps) => (
  <div>
    <MoneyInput {...props} />
    {props.value !== null && formatUnitCost(props.value) !== formatMoney(props.value) && (
      <p className="text-muted mt-0.5 text-right text-xs">{formatUnitCost(props.value)}</p>
    )}
  </div>
);
