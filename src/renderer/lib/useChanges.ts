import { type Changes, changesOf, withChanges } from '@shared/utils/changes';
import { useState } from 'react';

/**
 * The state of a form about a record that other windows may change at the same time. `values` are the stored fields
 * with this form's edits on top. Saving sends only `changes`, so that it doesn't overwrite fields that others have
 * changed.
 */
export function useChanges<Fields extends object>(stored: Fields) {
  const [changes, setChanges] = useState({} as Changes<Fields>);
  return {
    values: withChanges(stored, changes),
    changes,
    hasChanged: Object.keys(changes).length > 0,
    /** Edits some fields. A field that gets its stored value back no longer counts as changed. */
    change: (fields: Partial<Fields>) =>
      setChanges((last) => changesOf(stored, { ...withChanges(stored, last), ...fields })),
    /**
     * Removes the edits that `changes` held when this function was created. Call it after saving them, when `stored`
     * has been loaded again.
     */
    forget: () => setChanges((last) => changesOf(withChanges(stored, changes), withChanges(stored, last))),
  };
}
