import { handledRequests } from '@shared/db/schema';

import { db } from './connection';
import { transaction } from './transaction';

/**
 * Runs the action unless this request was handled before. A screen sends a request again, with the same id, when the
 * answer was lost.
 */
export function once(requestId: string | null | undefined, action: () => void): void {
  transaction(() => {
    const isKnown =
      requestId && db.insert(handledRequests).values({ requestId }).onConflictDoNothing().run().changes === 0;
    if (!isKnown) action();
  });
}
