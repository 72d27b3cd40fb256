import { expect, test } from 'vitest';

import { toggleTrait } from './personality';

const FIVE = ['formal', 'direto', 'mentor', 'discreto', 'pratico'];

test.each([
  ['a chosen one is taken back', FIVE, 'direto', ['formal', 'mentor', 'discreto', 'pratico']],
  ['a sixth takes the place of its opposite', FIVE, 'casual', ['direto', 'mentor', 'discreto', 'pratico', 'casual']],
  ['any other sixth is too many', FIVE, 'calmo', undefined],
])('%s', (_what, chosen, pressed, expected) => {
  expect(toggleTrait(chosen, pressed)).toEqual(expected);
});
