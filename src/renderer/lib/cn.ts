import { extendTailwindMerge } from 'tailwind-merge';

export { twJoin as joinClasses } from 'tailwind-merge';

/** A record's names apply where their values do. */
type ClassName = string | number | bigint | boolean | null | undefined | ClassName[] | Record<string, unknown>;

/** The library knows Tailwind's own vocabulary; `tint-*` is ours. */
const merge = extendTailwindMerge<'tint'>({
  extend: { classGroups: { tint: [{ tint: [() => true] }] } },
});

/** Joins class names; of two that set the same property, the later one stays, so a caller can override a default. */
export const cn = (...names: ClassName[]): string => merge(names.map(toText));

function toText(name: ClassName): string {
  if (!name || name === true) return '';
  if (Array.isArray(name)) return name.map(toText).join(' ');
  if (typeof name === 'object') return toText(Object.keys(name).filter((key) => name[key]));
  return String(name);
}
