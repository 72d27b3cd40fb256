import { useRequest } from '@renderer/lib';
import { toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';

/** How often the register's state is loaded again, because staff may open or close the register on another device. */
const REFRESH_MS = 30_000;

/** The register's state: `isControlled` is true if sales need an open register, `canSell` if staff can sell now. */
export function useCashRegister() {
  const needsRegister =
    useRequest(IpcChannel.RESTAURANT_GET, [], { reloadOn: ['restaurant:updated'] }).data?.useCashControl ?? false;
  const current = useRequest(IpcChannel.CASH_CURRENT, needsRegister ? [] : null, { every: REFRESH_MS });
  // Allow sales while the register's state is loading. Otherwise a quick cashier would be told that the register is
  // closed although it is open.
  const isControlled = needsRegister && (current.data !== undefined || current.error !== undefined);
  const isOpen = Boolean(current.data?.session);
  return { isControlled, isOpen, canSell: !isControlled || isOpen, reload: current.reload };
}

export const tellOfClosedRegister = () => toast.invalid('O caixa está fechado. Abra o caixa para realizar vendas.');
