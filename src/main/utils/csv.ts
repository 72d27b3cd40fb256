/** Must be the first character of a CSV file, or Excel misreads the accents. */
export const BYTE_ORDER_MARK = '\uFEFF';

export const csvLine = (values: unknown[]): string => values.map(field).join(',');

function field(value: unknown): string {
  if (value === null || value === undefined) return '';
  if (typeof value !== 'string') return String(value);
  const safe = isFormula(value) ? `'${value}` : value;
  return NEEDS_QUOTES.test(safe) ? `"${safe.replaceAll('"', '""')}"` : safe;
}

const NEEDS_QUOTES = /[",\r\n]|^\s|\s$/;

/**
 * True if a spreadsheet could run the text as a formula. Plain numbers are safe, even phone numbers that begin with a
 * plus.
 */
const isFormula = (text: string): boolean => /^[=+\-@\t\r]/.test(text) && !/^[+-]?[\d\s().,-]+$/.test(text);
