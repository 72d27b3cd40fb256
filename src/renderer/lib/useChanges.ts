import { type Changes, changesOf, withChanges } from '@shared/utils/changes';
import { useState } from 'react';

/** The state of a form. When saving, send only `changes`, so that the edits of other windows aren't overwritten. */
export function useChanges<Fields extends object>(stored: Fields) {
  const [changes, setChanges] = useState({} as Changes<Fields>);
  return {
    values: withChanges(stored, changes),
    changes,
    hasChanged: Object.keys(changes).length > 0,
    /** Edits some fields. A field that gets its stored value back no longer counts as changed. */
    change: (fields: Partial<Fields>) =>
      setChanges((last) => changesOf(stored, { ...withChanges(stored, last), ...fields })),
    dropSaved: () => setChanges((last) => changesOf(withChanges(stored, changes), withChanges(stored, last))),
  };
}
