import type { StockCount } from '@shared/channels/stock';
import { useState } from 'react';

import type { InventoryPart } from '../inventory-filters';
import { CountSheet } from './CountSheet';
import { StartCount } from './StartCount';

interface BatchCountModalProps {
  /** The stock count to continue. Missing for a new one. */
  activeSession?: StockCount;
  onClose: () => void;
}

/**
 * Lets staff count the stock. For a new count, it first asks what to count, and then shows the sheet for the
 * quantities.
 */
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
