import { MoneyInput, type MoneyInputProps } from '@renderer/ui';
import { formatMoney } from '@shared/utils/money';

import { formatUnitCost } from '../unit-cost';

/** MoneyInput shows only whole cents, so a cost such as 0.0185 reais is also shown in full below. */
export const CostInput = (props: MoneyInputProps) => (
  <div>
    <MoneyInput {...props} />
    {props.value !== null && formatUnitCost(props.value) !== formatMoney(props.value) && (
      <p className="text-muted mt-0.5 text-right text-xs">{formatUnitCost(props.value)}</p>
    )}
  </div>
);
