/*
 * Tests how stored texts and phone numbers are reduced to a common form before they are compared
 * with a search.
 */
import { expect, test } from 'vitest';

import { mentions, phoneDigits, searchedPhone } from './search';

test.each([
  ['José da Silva', 'jose', 'found'],
  ['Lívia', 'LÍVIA ', 'found'],
  ['Camarão à Paulista', 'camarao a', 'found'],
  ['Jose', 'josé', 'found'], // the search has an accent that the stored name lacks
  ['Strogonoff 100%', '%', 'found'],
  ['Bia', '%', 'not found'],
  [null, 'bia', 'not found'],
  [null, '', 'found'],
])('a search ignores accents and capital letters: in "%s", "%s" is %s', (text, search, result) => {
  expect(mentions(text, search) ? 'found' : 'not found').toBe(result);
});

test.each([
  '(11) 98000-0119',
  '11980000119',
  '5511980000119',
  '+55 11 98000-0119',
  '+55 (011) 98000-0119',
  '551180000119',
])('a phone number is reduced to the same 11 digits, however it is written: %s', (phone) => {
  // The last case has 10 digits after the 55. Its number starts with 8, so a 9 is inserted after
  // the area code.
  expect(phoneDigits(phone)).toBe('11980000119');
});

test('a phone number with the area code 55 keeps these two digits, although 55 is also Brazil’s country code', () => {
  // Only 9 digits follow the 55 here, too few for an area code and a number, so it isn't taken for
  // the country code.
  expect(phoneDigits('(55) 98000-0119')).toBe('55980000119');
  expect(phoneDigits('(55) 8000-0119')).toBe('55980000119');
});

test('a landline or foreign phone number doesn’t get the extra 9 that ZarnFood adds to short Brazilian mobile numbers', () => {
  expect(phoneDigits('(11) 3000-0119')).toBe('1130000119');
  // The "+" is removed last. Without it, 45 would look like an area code and 61234567 would get a
  // 9.
  expect(phoneDigits('+45 61 23 45 67')).toBe('4561234567');
});

test('a searched text is treated as a phone number only if it consists of digits and separators', () => {
  expect(searchedPhone('+55 11 98')).toBe('1198');
  expect(searchedPhone('0119')).toBe('0119');
  expect(searchedPhone('Mesa 12')).toBeUndefined();
  expect(searchedPhone('-')).toBeUndefined();
});
