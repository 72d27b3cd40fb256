import { useRequest } from '@renderer/lib';
import { toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';

/** Browsers on the network hear no events: they look this often. */
const REFRESH_MS = 30_000;

/** Whether sales need an open register, and whether there is one. */
export function useCashRegister() {
  const needsRegister =
    useRequest(IpcChannel.RESTAURANT_GET, [], { reloadOn: ['restaurant:updated'] }).data?.useCashControl ?? false;
  const current = useRequest(IpcChannel.CASH_CURRENT, needsRegister ? [] : null, { every: REFRESH_MS });
  // Until it is known, an open register must not pass for a closed one: the next sale may be a key press away.
  const isControlled = needsRegister && (current.data !== undefined || current.error !== undefined);
  const isOpen = Boolean(current.data?.session);
  return { isControlled, isOpen, canSell: !isControlled || isOpen, reload: current.reload };
}

/** What whoever wants to sell reads above the dialog that opens the register. */
export const tellOfClosedRegister = () => toast.invalid('O caixa está fechado. Abra o caixa para realizar vendas.');
