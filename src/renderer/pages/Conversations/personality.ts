import { PERSONALITY_TRAIT_GROUPS } from './choices';

export const MOST_TRAITS = 5;

/**
 * Selects or deselects a trait of the AI attendant's personality. A trait replaces its opposite. Undefined if
 * `MOST_TRAITS` are selected already.
 */
export function toggleTrait(chosen: string[], id: string): string[] | undefined {
  if (chosen.includes(id)) return chosen.filter((other) => other !== id);
  const opposite = PERSONALITY_TRAIT_GROUPS.flatMap(({ traits }) => traits).find((trait) => trait.id === id)?.opposite;
  const others = chosen.filter((other) => other !== opposite);
  return others.length < MOST_TRAITS ? [...others, id] : undefined;
}
