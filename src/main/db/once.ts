import { handledRequests } from '@shared/db/schema';

import { db } from './connection';
import { transaction } from './transaction';

/** Does what a screen asks for, and nothing when it asks again after a lost answer. */
export function once(requestId: string | null | undefined, action: () => void): void {
  transaction(() => {
    const isKnown =
      requestId && db.insert(handledRequests).values({ requestId }).onConflictDoNothing().run().changes === 0;
    if (!isKnown) action();
  });
}
