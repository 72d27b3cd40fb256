/** "1.234,56" as Brazilians write it, and "1,234.56" as some price lists do. */
const GROUPED = [
  { mark: '.', form: /^-?[1-9]\d{0,2}(\.\d{3})+(,\d*)?$/ },
  { mark: ',', form: /^-?[1-9]\d{0,2}(,\d{3})+(\.\d+)?$/ },
];

/**
 * What was typed or pasted as a number, with one mark at most, and that one for the decimals: a dot means the same as a
 * comma. A second mark that divides no thousands is a slip of the finger: "12,5," stays "12,5", and doesn't become 125.
 */
export function withOneMark(typed: string, decimals: number): string {
  const text = typed.replace(/[^\d.,-]/g, '');
  const hasOneMark = !/[.,].*[.,]/.test(text);
  // Alone, "1.500" is one and a half, unless the field takes no decimals.
  const grouped = hasOneMark && decimals > 0 ? undefined : GROUPED.find(({ form }) => form.test(text));
  if (grouped) return text.replaceAll(grouped.mark, '');
  const decimalsStart = text.search(/[.,]/) + 1;
  return text.slice(0, decimalsStart) + text.slice(decimalsStart).replace(/[.,]/g, '');
}
