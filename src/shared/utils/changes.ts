import { ADDRESS_KEY } from './addresses';
import { isRecord, type JsonRecord, recordsOf } from './json';

/** Only the fields that the user has changed, so that saving a form doesn't overwrite other users' changes. */
export type Changes<Value> = Value extends readonly (infer Entry)[]
  ? Entry extends object
    ? EntryChange<Entry>[]
    : Value
  : Value extends object
    ? { [Field in keyof Value]?: Changes<Value[Field]> }
    : Value;

export type EntryChange<Entry> = { [Field in keyof Entry]?: Changes<Entry[Field]> } & { removed?: true };

/** For lists whose entries have no id: the list's name, and the fields that identify an entry. */
const KEYS: Record<string, readonly string[]> = {
  addresses: ADDRESS_KEY,
  ranges: ['maxKm'],
  zones: ['bairro'],
};

/** Returns only what differs from `before`, even inside objects and lists of objects. */
export function changesOf<Fields extends object>(before: object, after: Fields): Changes<Fields> {
  const changed: JsonRecord = {};
  for (const [name, value] of Object.entries(after)) {
    const known = (before as JsonRecord)[name];
    if (JSON.stringify(value) === JSON.stringify(known)) continue;
    if (areEntries(known, value)) changed[name] = entryChanges(recordsOf(known), recordsOf(value), KEYS[name]);
    else changed[name] = isRecord(known) && isRecord(value) ? changesOf(known, value) : value;
  }
  return changed as Changes<Fields>;
}

export function withChanges<Fields extends object>(
  stored: Fields,
  changes: NoInfer<Changes<Fields>> | JsonRecord,
): Fields {
  const result = { ...stored } as JsonRecord;
  for (const [name, value] of Object.entries(changes)) {
    if (value === undefined) continue;
    const known = result[name];
    if (areEntries(known, value)) result[name] = withEntries(recordsOf(known), recordsOf(value), KEYS[name]);
    else result[name] = isRecord(known) && isRecord(value) ? withChanges(known, value) : value;
  }
  return result as Fields;
}

const BY_ID: readonly string[] = ['id'];

function entryChanges(before: JsonRecord[], after: JsonRecord[], key = BY_ID): JsonRecord[] {
  const identityOf = identityBy(key);
  const keyFieldsOf = (entry: JsonRecord) => Object.fromEntries(key.map((field) => [field, entry[field]]));
  const left = new Set(after.map(identityOf));
  const changed = after.flatMap((entry) => {
    const known = before.find((other) => identityOf(other) !== undefined && identityOf(other) === identityOf(entry));
    if (!known) return [entry];
    const changes = changesOf(known, entry);
    return Object.keys(changes).length > 0 ? [{ ...keyFieldsOf(entry), ...changes }] : [];
  });
  const gone = before.filter((entry) => !left.has(identityOf(entry)));
  return [...changed, ...gone.map((entry) => ({ ...keyFieldsOf(entry), removed: true }))];
}

/**
 * Returns a copy of the stored list with the changes applied. Entries that aren't in `changes` stay. New entries are
 * added at the end.
 */
export function withEntries<Entry extends object>(
  stored: readonly Entry[],
  changes: readonly (EntryChange<Entry> | JsonRecord)[],
  key = BY_ID,
): Entry[] {
  const identityOf = identityBy(key);
  let entries = [...stored];
  for (const { removed, ...change } of changes as JsonRecord[]) {
    const identity = identityOf(change);
    const index = identity === undefined ? -1 : entries.findIndex((entry) => identityOf(entry) === identity);
    const changed = index === -1 ? (change as Entry) : withChanges(entries[index]!, change);
    if (removed) entries = entries.filter((entry) => identityOf(entry) !== identity);
    else if (index === -1) entries.push(changed);
    else entries[index] = changed;
  }
  return entries;
}

const identityBy =
  (key: readonly string[]) =>
  (entry: object): string | undefined =>
    key.some((field) => (entry as JsonRecord)[field] != null) ? identityText(key, entry) : undefined;

export const identityText = (key: readonly string[], entry: object): string =>
  key
    .map((field) => String((entry as JsonRecord)[field] ?? ''))
    .map((text) => text.trim().toLowerCase())
    .join('|');

/** True if both values are lists of objects. False for two empty lists, because they may be lists of texts. */
const areEntries = (one: unknown, other: unknown): boolean =>
  [one, other].every((list) => Array.isArray(list) && list.every(isRecord)) &&
  [one, other].some((list) => recordsOf(list).length > 0);
