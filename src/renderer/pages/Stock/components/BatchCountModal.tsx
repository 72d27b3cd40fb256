import type { StockCount } from '@shared/channels/stock';
import { useState } from 'react';

import type { InventoryPart } from '../inventory-filters';
import { CountSheet } from './CountSheet';
import { StartCount } from './StartCount';

interface BatchCountModalProps {
  /** A count that goes on; none for a new one. */
  activeSession?: StockCount;
  onClose: () => void;
}

/** Counts what is on the shelves, with the house open or not. */
export function BatchCountModal({ activeSession, onClose }: BatchCountModalProps) {
  const [started, setStarted] = useState<{ session: StockCount; part: InventoryPart | null } | null>(
    activeSession ? { session: activeSession, part: null } : null,
  );
  return started ? (
    <CountSheet {...started} onClose={onClose} />
  ) : (
    <StartCount onStart={(session, part) => setStarted({ session, part })} onClose={onClose} />
  );
}
