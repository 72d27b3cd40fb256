import { formatCurrency } from '@renderer/lib';
import type { ToastOptions } from '@renderer/ui';
import { changeToGive } from '@shared/utils/order-totals';

import type { CloseBillResult } from './PaymentModal';

/**
 * Returns toast options that show how much money to give back, because the payment dialog that showed it has closed.
 */
export function repeatChange(
  payment: Pick<CloseBillResult, 'changeFor'> | undefined,
  due: number | undefined,
): ToastOptions | undefined {
  const change = payment?.changeFor && due !== undefined ? changeToGive(payment.changeFor, due) : 0;
  return change > 0 ? { description: `Troco: ${formatCurrency(change)}`, duration: 15_000 } : undefined;
}
