import { useIpc, useLoad } from '@renderer/lib';
import { IpcChannel } from '@shared/types/ipc.types';
import type { DeliveryTerms } from '@shared/utils/order-totals';

/** As they are now. Whoever sells waits for them: without them a delivery would be too cheap. */
export function useDeliveryTerms() {
  const { invoke } = useIpc();
  const ask = async (): Promise<DeliveryTerms> => {
    const [restaurant, rules] = await Promise.all([
      invoke(IpcChannel.RESTAURANT_GET),
      invoke(IpcChannel.DIGITAL_MENU_GET_DELIVERY_CONFIG),
    ]);
    return { deliveryFee: restaurant?.deliveryFee ?? 0, freeAboveOrder: rules?.freeAboveOrder ?? 0 };
  };
  return useLoad('taxa de entrega', [], ask, { reloadOn: ['restaurant:updated', 'settings:updated'] });
}
