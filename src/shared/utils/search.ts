/** Returns a text in small letters and without accents, so that a search for "SAO JOAO" finds "São João". */
export function plain(text: string): string {
  // Names without accents skip `normalize`. This saves time, because each key press compares thousands of names.
  const letters = /^[\x20-\x7e]*$/.test(text) ? text : text.normalize('NFD').replace(/\p{Mn}/gu, '');
  return letters.toLowerCase();
}

/** True if a text contains what the user searches for. An empty search finds everything. */
export const mentions = (text: string | null | undefined, search: string): boolean =>
  plain(text ?? '').includes(plain(search.trim()));

/**
 * Removes Brazil's country code 55, and the 0 that is dialled before an area code. Numbers such as 0800 keep their 0.
 */
const withoutPrefix = (phone: string): string =>
  phone
    .replace(/[^\d+]+/g, '')
    .replace(/^(\+55|55(?=0?\d{10,11}$))/, '')
    .replace(/^0(?=[1-9]{2}\d{8,9}$)/, '');

/** Returns the phone number, or the text as it was typed if it contains no digits. */
const numberOrText = (number: string, typed: string): string => number.replaceAll('+', '') || typed.trim();

/**
 * The digits of a phone number without Brazil's country code. Unlike `phoneDigits`, it doesn't add the 9 that older
 * mobile numbers lack.
 */
export const dialledDigits = (phone: string): string => numberOrText(withoutPrefix(phone), phone);

export const phoneDigits = (phone: string): string =>
  numberOrText(withoutPrefix(phone).replace(/^[1-9]{2}(?=[6-9]\d{7}$)/, '$&9'), phone);

export const phoneMentions = (phone: string, digits: string): boolean =>
  phoneDigits(phone).includes(digits) || (digits.length === 10 && phoneDigits(phone) === phoneDigits(digits));

/** Returns the digits of a search text that can be a phone number. Undefined for any other text, such as "Mesa 12". */
export const searchedPhone = (search: string): string | undefined =>
  /^[\s()+.-]*\d[\d\s()+.-]*$/.test(search) ? dialledDigits(search) : undefined;
