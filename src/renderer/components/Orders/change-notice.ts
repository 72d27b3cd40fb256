import { formatCurrency } from '@renderer/lib';
import type { ToastOptions } from '@renderer/ui';
import { changeToGive } from '@shared/utils/order-totals';

import type { CloseBillResult } from './PaymentModal';

/**
 * Toast options that show how much change the customer gets back. The payment dialog shows it, too, but has closed by
 * the time the cashier counts the coins. Undefined if there is no change.
 */
export function repeatChange(
  payment: Pick<CloseBillResult, 'changeFor'> | undefined,
  due: number | undefined,
): ToastOptions | undefined {
  const change = payment?.changeFor && due !== undefined ? changeToGive(payment.changeFor, due) : 0;
  return change > 0 ? { description: `Troco: ${formatCurrency(change)}`, duration: 15_000 } : undefined;
}
