import { type Changes, changesOf, withChanges } from '@shared/utils/changes';
import { useState } from 'react';

/**
 * A form about a record that others may change meanwhile. It shows the record as it is now, with what was changed here
 * on top of it; `changes` is all that a save sends.
 */
export function useChanges<Fields extends object>(stored: Fields) {
  const [changes, setChanges] = useState({} as Changes<Fields>);
  return {
    values: withChanges(stored, changes),
    changes,
    hasChanged: Object.keys(changes).length > 0,
    /** What is back at what it was is no change. */
    change: (fields: Partial<Fields>) =>
      setChanges((last) => changesOf(stored, { ...withChanges(stored, last), ...fields })),
    /** Once they are saved, and read again. What was changed meanwhile waits for the next save. */
    forget: () => setChanges((last) => changesOf(withChanges(stored, changes), withChanges(stored, last))),
  };
}
