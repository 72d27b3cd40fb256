/** Spreadsheets here read a file without it in another alphabet. */
export const BYTE_ORDER_MARK = '\uFEFF';

export const csvLine = (values: unknown[]): string => values.map(field).join(',');

function field(value: unknown): string {
  if (value === null || value === undefined) return '';
  if (typeof value !== 'string') return String(value);
  const safe = isFormula(value) ? `'${value}` : value;
  return NEEDS_QUOTES.test(safe) ? `"${safe.replaceAll('"', '""')}"` : safe;
}

const NEEDS_QUOTES = /[",\r\n]|^\s|\s$/;

/** A customer may call himself "=HYPERLINK(...)": a spreadsheet would run it. Phone numbers begin with a plus too. */
const isFormula = (text: string): boolean => /^[=+\-@\t\r]/.test(text) && !/^[+-]?[\d\s().,-]+$/.test(text);
