import type { SyncProgress } from '@shared/channels/catalog-sync';
import { afterEach, expect, test, vi } from 'vitest';

import { followSync, type SyncEntries } from './sync-progress';

afterEach(() => void vi.useRealTimers());

test('the progress display of a menu upload disappears five seconds after the upload, unless a new upload has started', () => {
  vi.useFakeTimers();
  const heard = new Map<string, (progress: SyncProgress) => void>();
  let entries: SyncEntries = {};
  followSync(
    (event, callback) => {
      heard.set(event, callback as (progress: SyncProgress) => void);
      return () => {};
    },
    (change) => (entries = change(entries)),
  );
  const send = (event: string, progress: SyncProgress) => heard.get(`${event}:syncProgress`)!(progress);

  send('ifood', { inProgress: false, success: true });
  send('digitalMenu', { inProgress: false, success: true });
  vi.advanceTimersByTime(4000);
  const newer = { inProgress: true, current: 3, total: 7 };
  send('ifood', newer);
  send('digitalMenu', { inProgress: true, isQuiet: true });
  vi.advanceTimersByTime(1000);
  expect(entries).toEqual({ ifood: newer });
});
