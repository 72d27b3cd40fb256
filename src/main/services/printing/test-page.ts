/*
 * Builds a short page without accented letters, whose last line fills the full width, so a wrong
 * column count shows.
 */
import { centred, type Line, plain, printedTime, separator, title } from './paper';

export const testPage = (heading: string, columns: number): Line[] => [
  title(heading),
  title('ZarnFood'),
  separator('=', columns),
  plain('Impressao direta sem acentos!'),
  plain('Acentuantes removidos para compatibilidade.'),
  plain(`Data: ${printedTime()}`),
  centred('='.repeat(columns)),
];
