import { useRequest } from '@renderer/lib';
import { IpcChannel } from '@shared/types/ipc.types';
import { useMemo, useState } from 'react';

/** The menu's categories as the kitchen's stations. */
export function useStations() {
  const [chosenId, chooseStation] = useState<number | null>(null);
  // The display hangs there for weeks, and the menu changes meanwhile.
  const categories = useRequest(IpcChannel.MENU_GET_CATEGORIES, [], { every: 300_000 });
  const stations = categories.data ?? [];
  // A station that has left the menu must not leave its cook before an empty board.
  const stationId = stations.some(({ id }) => id === chosenId) ? chosenId : null;
  const products = useRequest(IpcChannel.MENU_GET_PRODUCTS, stationId === null ? null : [stationId], {
    every: 10_000,
  });
  const stationProducts = useMemo(() => products.data && new Set(products.data.map(({ id }) => id)), [products.data]);
  return { stations, stationId, chooseStation, stationProducts };
}
