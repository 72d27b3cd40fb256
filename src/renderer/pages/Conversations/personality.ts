import { PERSONALITY_TRAIT_GROUPS } from './choices';

export const MOST_TRAITS = 5;

/**
 * Selects or deselects a trait. Selecting it deselects its opposite. Returns undefined if more than `MOST_TRAITS` would
 * be selected.
 */
export function toggleTrait(chosen: string[], id: string): string[] | undefined {
  if (chosen.includes(id)) return chosen.filter((other) => other !== id);
  const opposite = PERSONALITY_TRAIT_GROUPS.flatMap(({ traits }) => traits).find((trait) => trait.id === id)?.opposite;
  const others = chosen.filter((other) => other !== opposite);
  return others.length < MOST_TRAITS ? [...others, id] : undefined;
}
