import { expect, test } from 'vitest';

import { mentions, phoneDigits, searchedPhone } from './search';

test.each([
  ['José da Silva', 'jose', true],
  ['Lívia', 'LÍVIA ', true],
  ['Camarão à Paulista', 'camarao a', true],
  ['Jose', 'josé', true], // the search has an accent that the stored name lacks
  ['Strogonoff 100%', '%', true],
  ['Bia', '%', false],
  [null, 'bia', false],
  [null, '', true],
])('in "%s" a search for "%s" finds something: %s', (text, search, found) => {
  expect(mentions(text, search)).toBe(found);
});

test.each([
  '(11) 98000-0119',
  '11980000119',
  '5511980000119',
  '+55 11 98000-0119',
  '+55 (011) 98000-0119',
  '551180000119',
])('"%s" is one phone', (phone) => {
  expect(phoneDigits(phone)).toBe('11980000119');
});

test('55 is also an area of its own, and names with numbers are no phones', () => {
  expect(phoneDigits('(55) 98000-0119')).toBe('55980000119');
  expect(phoneDigits('(55) 8000-0119')).toBe('55980000119');
  expect(phoneDigits('(11) 3000-0119')).toBe('1130000119');
  expect(phoneDigits('+45 61 23 45 67')).toBe('4561234567');
  expect(searchedPhone('+55 11 98')).toBe('1198');
  expect(searchedPhone('0119')).toBe('0119');
  expect(searchedPhone('Mesa 12')).toBeUndefined();
  expect(searchedPhone('-')).toBeUndefined();
});
