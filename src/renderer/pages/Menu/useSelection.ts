import type { Product } from '@shared/types/records';
import { useMemo, useState } from 'react';

/** The products that are selected for a bulk action. Opening another category doesn't change the selection. */
export function useSelection(listed: readonly Product[]) {
  const [ids, setIds] = useState<number[]>([]);
  const idSet = useMemo(() => new Set(ids), [ids]);
  return {
    ids,
    idSet,
    listedProducts: listed.filter(({ id }) => idSet.has(id)),
    toggle: (id: number) => setIds(idSet.has(id) ? ids.filter((each) => each !== id) : [...ids, id]),
    /** Selects only the listed products. If all of them are selected already, clears the selection. */
    toggleAll: () => setIds(listed.every(({ id }) => idSet.has(id)) ? [] : listed.map(({ id }) => id)),
    forget: (gone: readonly number[]) => setIds((last) => last.filter((id) => !gone.includes(id))),
    clear: () => setIds([]),
  };
}

export type Selection = ReturnType<typeof useSelection>;
