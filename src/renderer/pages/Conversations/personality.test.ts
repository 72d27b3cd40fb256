/*
 * Checks `toggleTrait` with the limit of five already reached, where deselecting, replacing and
 * refusing differ.
 */
import { expect, test } from 'vitest';

import { toggleTrait } from './personality';

/**
 * Holds 'formal', the opposite of 'casual', but no opposite of 'calmo', so only 'casual' finds a
 * place.
 */
const FIVE = ['formal', 'direto', 'mentor', 'discreto', 'pratico'];

test.each([
  ['clicking on a selected trait deselects it', FIVE, 'direto', ['formal', 'mentor', 'discreto', 'pratico']],
  ['a sixth trait replaces its opposite', FIVE, 'casual', ['direto', 'mentor', 'discreto', 'pratico', 'casual']],
  ['a sixth trait without a selected opposite is refused', FIVE, 'calmo', undefined],
])(
  'staff can choose at most five personality traits for the AI attendant, and a new one replaces its opposite: %s',
  (_what, chosen, pressed, expected) => {
    expect(toggleTrait(chosen, pressed)).toEqual(expected);
  },
);
