type ClassName = string | number | bigint | boolean | null | undefined | ClassName[] | Record<string, unknown>;

/** A screen full of cards asks for the same few lists again and again, hundreds of times for each change. */
const answered = new Map<string, string>();

/** Joins class names; of two that set the same property, the later one stays, so a caller can override a default. */
export function cn(...names: ClassName[]): string {
  const joined = join(names);
  let kept = answered.get(joined);
  if (kept === undefined) {
    kept = withoutOverridden(joined.split(/\s+/).filter(Boolean));
    answered.set(joined, kept);
  }
  return kept;
}

function withoutOverridden(names: string[]): string {
  const kept: string[] = [];
  const taken = new Set<string>();
  for (const name of names.reverse()) {
    const { variants, properties } = describe(name);
    if (properties.length > 0 && properties.every((property) => taken.has(variants + property))) continue;
    for (const property of properties) taken.add(variants + property);
    kept.unshift(name);
  }
  return kept.join(' ');
}

/** Joins class names as they are. */
export const joinClasses = (...names: (string | false | null | undefined)[]): string => names.filter(Boolean).join(' ');

function join(names: ClassName[]): string {
  let joined = '';
  for (const name of names) {
    if (!name || name === true) continue;
    if (Array.isArray(name)) joined += join(name);
    else if (typeof name === 'object') joined += join(Object.keys(name).filter((key) => name[key]));
    else joined += name;
    joined += ' ';
  }
  return joined;
}

const SIDES = { x: ['l', 'r'], y: ['t', 'b'], '': ['l', 'r', 't', 'b'] };

/** The first pattern that fits names the properties which a class sets. */
const VOCABULARY: [RegExp, string | ((match: RegExpExecArray) => string[])][] = [
  [/^([mp])([xytrbl]?)-/, ([, box, side = '']) => sides(side).map((each) => `${box}${each}`)],
  [/^size-/, () => ['width', 'height']],
  [/^w-/, 'width'],
  [/^h-/, 'height'],
  [/^(min|max)-([wh])-/, ([, bound, axis]) => [`${bound}-${axis}`]],
  [/^gap-([xy])-/, ([, axis]) => [`gap-${axis}`]],
  [/^gap-/, () => ['gap-x', 'gap-y']],
  [/^text-(left|center|right|justify|start|end)$/, 'text-align'],
  [/^text-(xs|sm|base|lg|\d?xl|\[\d.*)$/, 'font-size'],
  [/^text-(wrap|nowrap|balance|pretty|ellipsis|clip)$/, 'text-flow'],
  [/^text-/, 'color'],
  [/^bg-/, 'background'],
  [/^font-(sans|mono)$/, 'font-family'],
  [/^font-/, 'font-weight'],
  [/^leading-/, 'line-height'],
  [/^rounded(-(none|sm|md|lg|xl|\dxl|full|\[.*))?$/, 'border-radius'],
  [/^border(-(\d|\[\d.*))?$/, 'border-width'],
  [/^border-(solid|dashed|dotted|none)$/, 'border-style'],
  [/^border-(?![xytrbl](-|$))/, 'border-color'],
  [/^shadow(-|$)/, 'shadow'],
  [/^opacity-/, 'opacity'],
  [/^z-/, 'z-index'],
  [/^(block|inline|inline-block|flex|inline-flex|grid|inline-grid|hidden|contents)$/, 'display'],
  [/^(static|relative|absolute|fixed|sticky)$/, 'position'],
  [/^flex-(row|col)/, 'flex-direction'],
  [/^flex-(wrap|nowrap)/, 'flex-wrap'],
  [/^(items|justify|self|cursor|overflow|object|tint)-/, ([, property = '']) => [property]],
];

const sides = (side: string): string[] => SIDES[side as keyof typeof SIDES] ?? [side];

function describe(name: string): { variants: string; properties: string[] } {
  const start = /^(?:(?:\[[^\]]*\]|\([^)]*\)|[^:[(])+:)*/.exec(name)?.[0].length ?? 0;
  const utility = name.slice(start).replace(/^-/, '');
  for (const [pattern, properties] of VOCABULARY) {
    const match = pattern.exec(utility);
    if (match) {
      return {
        variants: name.slice(0, start),
        properties: typeof properties === 'string' ? [properties] : properties(match),
      };
    }
  }
  return { variants: '', properties: [] };
}
