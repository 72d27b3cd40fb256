import type { BillExtra } from '@shared/channels/printer';
import type { Restaurant } from '@shared/types/records';
import { parseUtc } from '@shared/utils/dates';
import { roundToCents } from '@shared/utils/money';
import { formatQuantity } from '@shared/utils/quantity';
import { format } from 'date-fns/format';

/** A printed line. Tall letters are as wide as normal ones, so a tall line holds just as many. */
export interface Line {
  text: string;
  centred?: boolean;
  bold?: boolean;
  tall?: boolean;
}

export const plain = (text: string): Line => ({ text });
export const centred = (text: string): Line => ({ text, centred: true });
export const bold = (text: string): Line => ({ text, bold: true });
export const title = (text: string): Line => ({ text, centred: true, bold: true, tall: true });

export const BLANK = plain('');

const FRACTIONS: Record<string, string> = { '¼': '1/4', '½': '1/2', '¾': '3/4' };

export const separator = (character: string, columns: number): Line => plain(character.repeat(columns));

/** Converts a text to ASCII, which every thermal printer can print: "Pão" becomes "Pao". Emoji are removed. */
export const stripAccents = (text: unknown): string =>
  String(text ?? '')
    .replaceAll(/\p{Dash_Punctuation}/gu, '-')
    .replaceAll(/\p{Space_Separator}/gu, ' ')
    .replaceAll(/[‘’´]/g, "'")
    .replaceAll(/[“”]/g, '"')
    .replaceAll(/[¼½¾]/g, (part) => ` ${FRACTIONS[part]}`)
    .normalize('NFKD') // also turns decorative letters into plain ones: 𝓑𝓲𝓪 becomes Bia
    .replaceAll(/[^\n\x20-\x7e]/g, '');

export const restaurantName = (restaurant: Restaurant | undefined): Line =>
  centred(stripAccents(restaurant?.name) || 'ZARNFOOD');

/** "R$ 1234.50" */
export const printedMoney = (reais: number): string => `R$ ${roundToCents(reais).toFixed(2)}`;

/** Formats a stored time for a receipt. If the time is missing or invalid, the time of printing is used. */
export function printedTime(stored?: string | null, form = 'dd/MM/yyyy, HH:mm:ss'): string {
  const time = stored ? parseUtc(stored) : new Date();
  return format(Number.isNaN(time.getTime()) ? new Date() : time, form);
}

export const printedShortTime = (stored: string | null): string => printedTime(stored, 'dd/MM/yy HH:mm');

/** A line with a key on the left and a value at the right edge. If they don't fit together, the key is shortened. */
function keyValue(key: string, value: string, columns: number): Line {
  const room = columns - value.length;
  const fitting = key.length <= room ? key : key.slice(0, Math.max(0, room - 1));
  return plain(fitting.padEnd(room) + value);
}

export const amountLine = (key: string, reais: number, columns: number): Line =>
  keyValue(key, printedMoney(reais), columns);

/** The smallest width, in characters, to which a text is wrapped. */
const LEAST_COLUMNS = 8;
/** Customers can write notes of any length on marketplaces. A text is cut after this many lines, to save paper. */
const MOST_LINES_OF_A_TEXT = 20;
const MOST_LINES = 800;
const ENDING_LINES = 40;
const LEFT_OUT = '(... veja o resto na tela)';

const shortened = (lines: string[]): string[] =>
  lines.length <= MOST_LINES_OF_A_TEXT ? lines : [...lines.slice(0, MOST_LINES_OF_A_TEXT - 1), LEFT_OUT];

/** Wraps a text between its words. Only a word that is longer than a line is split. */
export function wrapText(text: string, room: number): string[] {
  const columns = Math.max(room, LEAST_COLUMNS);
  const lines: string[] = [];
  let current = '';
  for (const word of text.split(/\s+/).filter(Boolean)) {
    const joined = current ? `${current} ${word}` : word;
    if (joined.length <= columns) {
      current = joined;
      continue;
    }
    if (current) lines.push(current);
    current = word;
    while (current.length > columns) {
      lines.push(current.slice(0, columns));
      current = current.slice(columns);
    }
  }
  return shortened(current || lines.length === 0 ? [...lines, current] : lines);
}

export function fitPaper(document: Line[], columns: number): Line[] {
  const lines = document.flatMap((line) => fitLine(line, columns));
  return lines.length <= MOST_LINES
    ? lines
    : [...lines.slice(0, MOST_LINES - ENDING_LINES), bold(LEFT_OUT), ...lines.slice(-ENDING_LINES)];
}

/**
 * Splits a line that is too long for the paper, or contains line breaks, into several lines with the same indentation.
 */
function fitLine(line: Line, columns: number): Line[] {
  const indent = /^ */.exec(line.text)![0].slice(0, columns / 2);
  const lines = line.text
    .split('\n')
    .filter((text, index) => index === 0 || text.trim())
    .flatMap((text, index) =>
      index === 0 && text.length <= columns
        ? [text]
        : wrapText(text, columns - indent.length).map((part) => indent + part),
    );
  return shortened(lines).map((text) => ({ ...line, text }));
}

export interface PricedItem {
  name: string;
  quantity: number;
  amount: number;
  extras: BillExtra[];
}

/** The lines of an item: " 2x Pizza Calabresa      R$ 90.00", then the rest of a long name, then the extras. */
export function itemLines({ name, quantity, amount, extras }: PricedItem, columns: number): Line[] {
  const count = `${formatQuantity(quantity).padStart(2)}x `;
  const price = printedMoney(amount).padStart(columns < 42 ? 9 : 12);
  const nameColumns = columns - count.length - 1 - price.length;
  const [firstPart = '', ...otherParts] = wrapText(stripAccents(name), nameColumns);
  return [
    plain(`${count}${firstPart.padEnd(nameColumns)} ${price}`),
    ...otherParts.map((part) => plain(' '.repeat(count.length) + part)),
    ...extras.map(extraLine),
  ];
}

export const extraLine = ({ extraName, quantity }: BillExtra): Line =>
  plain(`   + ${stripAccents(extraName).trim()} (${quantity}x)`);
