import { extendTailwindMerge } from 'tailwind-merge';

export { twJoin as joinClasses } from 'tailwind-merge';

/**
 * One or several class names. In an object, the keys are class names: `{ hidden: isEmpty }` adds "hidden" if `isEmpty`
 * is true.
 */
type ClassName = string | number | bigint | boolean | null | undefined | ClassName[] | Record<string, unknown>;

/** tailwind-merge only knows Tailwind's own classes, so it must be told that `tint-*` classes override each other. */
const merge = extendTailwindMerge<'tint'>({
  extend: { classGroups: { tint: [{ tint: [() => true] }] } },
});

/**
 * Joins class names. If two set the same CSS property, only the later one is kept, so callers can override defaults.
 */
export const cn = (...names: ClassName[]): string => merge(names.map(toText));

function toText(name: ClassName): string {
  if (!name || name === true) return '';
  if (Array.isArray(name)) return name.map(toText).join(' ');
  if (typeof name === 'object') return toText(Object.keys(name).filter((key) => name[key]));
  return String(name);
}
