import { DOOR } from './addresses';
import { isRecord, type JsonRecord, recordsOf } from './json';

/**
 * What somebody changed of a record, and nothing else: saved like this, a form undoes nobody's work. A record within
 * names its own changed fields. A list names the entries that changed, each by what tells it from the others; one that
 * is to go is `removed`.
 */
export type Changes<Value> = Value extends readonly (infer Entry)[]
  ? Entry extends object
    ? EntryChange<Entry>[]
    : Value
  : Value extends object
    ? { [Field in keyof Value]?: Changes<Value[Field]> }
    : Value;

export type EntryChange<Entry> = { [Field in keyof Entry]?: Changes<Entry[Field]> } & { removed?: true };

/** What tells a list's entries apart, where it isn't their id. */
const KEYS: Record<string, readonly string[]> = {
  addresses: DOOR,
  ranges: ['maxKm'],
  zones: ['bairro'],
};

/** How a record differs from what it was. */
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

/** The record as it is now, with the changes in it. */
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
  const nameOf = namedBy(key);
  const namesOf = (entry: JsonRecord) => Object.fromEntries(key.map((field) => [field, entry[field]]));
  const left = new Set(after.map(nameOf));
  const changed = after.flatMap((entry) => {
    const known = before.find((other) => nameOf(other) !== undefined && nameOf(other) === nameOf(entry));
    if (!known) return [entry];
    const changes = changesOf(known, entry);
    return Object.keys(changes).length > 0 ? [{ ...namesOf(entry), ...changes }] : [];
  });
  const gone = before.filter((entry) => !left.has(nameOf(entry)));
  return [...changed, ...gone.map((entry) => ({ ...namesOf(entry), removed: true }))];
}

/** Entries that nobody named stay; new ones come last. */
export function withEntries<Entry extends object>(
  stored: readonly Entry[],
  changes: readonly (EntryChange<Entry> | JsonRecord)[],
  key = BY_ID,
): Entry[] {
  const nameOf = namedBy(key);
  let entries = [...stored];
  for (const { removed, ...change } of changes as JsonRecord[]) {
    const name = nameOf(change);
    const index = name === undefined ? -1 : entries.findIndex((entry) => nameOf(entry) === name);
    const changed = index === -1 ? (change as Entry) : withChanges(entries[index]!, change);
    if (removed) entries = entries.filter((entry) => nameOf(entry) !== name);
    else if (index === -1) entries.push(changed);
    else entries[index] = changed;
  }
  return entries;
}

/** An entry without an id is a new one. */
const namedBy =
  (key: readonly string[]) =>
  (entry: object): string | undefined =>
    key.some((field) => (entry as JsonRecord)[field] != null) ? nameIn(key, entry) : undefined;

/** What an entry's fields come to, however they were typed. */
export const nameIn = (key: readonly string[], entry: object): string =>
  key
    .map((field) => String((entry as JsonRecord)[field] ?? ''))
    .map((text) => text.trim().toLowerCase())
    .join('|');

/** Lists of words or numbers change as a whole. */
const areEntries = (one: unknown, other: unknown): boolean =>
  [one, other].every((list) => Array.isArray(list) && list.every(isRecord)) &&
  [one, other].some((list) => recordsOf(list).length > 0);
