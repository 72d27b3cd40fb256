import { useRequest } from '@renderer/lib';
import { IpcChannel } from '@shared/types/ipc.types';
import { useMemo, useState } from 'react';

/**
 * Loads the kitchen's stations, one for each category of ZarnFood's menu, and the products of the station that staff
 * have chosen.
 */
export function useStations() {
  const [chosenId, chooseStation] = useState<number | null>(null);
  // Loaded again every five minutes: the board stays open for weeks, and the menu changes meanwhile.
  const categories = useRequest(IpcChannel.MENU_GET_CATEGORIES, [], { every: 300_000 });
  const stations = categories.data ?? [];
  // Each menu category is a kitchen station. If the chosen one was deleted, the board shows the orders of all stations.
  const stationId = stations.some(({ id }) => id === chosenId) ? chosenId : null;
  const products = useRequest(IpcChannel.MENU_GET_PRODUCTS, stationId === null ? null : [stationId], {
    every: 10_000,
  });
  const stationProducts = useMemo(() => products.data && new Set(products.data.map(({ id }) => id)), [products.data]);
  return { stations, stationId, chooseStation, stationProducts };
}
