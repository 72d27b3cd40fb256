import { plain } from '@shared/utils/search';

interface NamedOption {
  name: string;
  /** Undefined for an extra that belongs to no group. */
  group?: { name: string };
}

/**
 * Finds the options with the name that the AI model has written. The group's name may come first, as in "Tamanho: Grande
 * (8 fatias)".
 */
export const findByName = <Option extends NamedOption>(written: string, options: Option[]): Option[] =>
  firstMatch(options, [
    ({ name }) => isSameName(written, name),
    ({ name }) => areSame(wordsOf(written), wordsOf(name)),
    (option) => isGroupAndOption(written, option),
  ]);

/** Finds the options whose name begins with the words that the AI model has written: "Grande" is "Grande (8 fatias)". */
export const findByShortName = <Option extends NamedOption>(written: string, options: Option[]): Option[] =>
  firstMatch(options, [
    ({ name, group }) => areSame(ownWords(written, group), ownWords(name.replace(/\(.*?\)/g, ''), group)),
    ({ name, group }) => {
      const words = ownWords(written, group);
      return areSame(words, ownWords(name, group).slice(0, words.length));
    },
  ]);

/**
 * Runs the tests in order, and returns the options that pass the first one that any passes. Returns none if their names
 * differ, because it is unclear which one is meant.
 */
function firstMatch<Option extends NamedOption>(options: Option[], tests: ((option: Option) => boolean)[]): Option[] {
  const found = tests.map((test) => options.filter(test)).find(({ length }) => length > 0) ?? [];
  return found.every(({ name }) => isSameName(name, found[0]!.name)) ? found : [];
}

/** True for "Tamanho: Grande" in the group "Tamanho". In the AI model's menu, extras without a group have one, too. */
export const isGroupAndOption = (written: string, { name, group }: NamedOption): boolean =>
  areSame(wordsOf(written), wordsOf(`${group?.name ?? 'Adicionais'} ${name}`));

const isSameName = (one: string, other: string): boolean => plain(one.trim()) === plain(other.trim());

/** Also true for "500 ml" and "500ml". */
const areSame = (words: string[], others: string[]): boolean => words.length > 0 && words.join('') === others.join('');

/** Returns a name's words, without "de" and "com": "Borda catupiry" is "Borda de catupiry". */
const wordsOf = (name: string): string[] =>
  (plain(name).match(/[\p{L}\p{N}]+/gu) ?? []).filter((word) => word !== 'de' && word !== 'com');

/** Returns a name's words without its group's name: "Borda de catupiry" is "catupiry" in the group "Borda". */
function ownWords(name: string, group: NamedOption['group']): string[] {
  const [words, ofGroup] = [wordsOf(name), wordsOf(group?.name ?? '')];
  return ofGroup.every((word, place) => word === words[place]) ? words.slice(ofGroup.length) : words;
}
