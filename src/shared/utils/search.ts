/** A text as searches compare it: "São João" and "SAO JOAO" are the same to whoever looks for them. */
export function plain(text: string): string {
  // Most names are plain already, and thousands are compared while somebody types.
  const letters = /^[\x20-\x7e]*$/.test(text) ? text : text.normalize('NFD').replace(/\p{Mn}/gu, '');
  return letters.toLowerCase();
}

/** Whether a search finds a text. One for nothing finds everything. */
export const mentions = (text: string | null | undefined, search: string): boolean =>
  plain(text ?? '').includes(plain(search.trim()));

/** A phone without the country's 55 or the 0 that is dialled before another city's ("0800" is none). */
const withoutPrefix = (phone: string): string =>
  phone
    .replace(/[^\d+]+/g, '')
    .replace(/^(\+55|55(?=0?\d{10,11}$))/, '')
    .replace(/^0(?=[1-9]{2}\d{8,9}$)/, '');

/** What has no digits is no phone and stays as it is. */
const digitsOr = (dialled: string, phone: string): string => dialled.replaceAll('+', '') || phone.trim();

/** Its digits, however it was typed. */
export const dialledDigits = (phone: string): string => digitsOr(withoutPrefix(phone), phone);

/**
 * One phone in one form. A mobile is the same with and without its ninth digit, which WhatsApp leaves out of older
 * numbers; landlines begin with 2 to 5.
 */
export const phoneDigits = (phone: string): string =>
  digitsOr(withoutPrefix(phone).replace(/^[1-9]{2}(?=[6-9]\d{7}$)/, '$&9'), phone);

/** By a part of its digits. Ten of them may also be a whole mobile without its ninth. */
export const phoneMentions = (phone: string, digits: string): boolean =>
  phoneDigits(phone).includes(digits) || (digits.length === 10 && phoneDigits(phone) === phoneDigits(digits));

/** The digits of a search that may be for a phone; "Mesa 12" isn't. */
export const searchedPhone = (search: string): string | undefined =>
  /^[\s()+.-]*\d[\d\s()+.-]*$/.test(search) ? dialledDigits(search) : undefined;
