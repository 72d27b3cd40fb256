import { fitPaper, type Line } from './paper';

export interface Paper {
  /** The number of characters that fit in a line. */
  columns: number;
  /** Blank lines before the cut. */
  linesToSkip: number;
}

const INIT = '\x1b@';
const LEFT = '\x1ba\x00';
const CENTER = '\x1ba\x01';
const BOLD_OFF = '\x1bE\x00';
const BOLD_ON = '\x1bE\x01';
const NORMAL_HEIGHT = '\x1d!\x00';
const DOUBLE_HEIGHT = '\x1d!\x01';
const CUT = '\x1dV\x01';

/** Makes a newly connected printer feed one line and cut the paper, so staff can see that it works. */
export const CONNECTION_CHECK = Buffer.from(`${INIT}\n${CUT}`, 'latin1');

/** Translates a document into the printer's ESC/POS commands, from the reset at its start to the cut at its end. */
export function encodeDocument(lines: Line[], { columns, linesToSkip }: Paper): Buffer {
  let bytes = INIT;
  let previous: Line = { text: '' };
  for (const line of fitPaper(lines, columns)) {
    if (!line.centred !== !previous.centred) bytes += line.centred ? CENTER : LEFT;
    if (!line.tall !== !previous.tall) bytes += line.tall ? DOUBLE_HEIGHT : NORMAL_HEIGHT;
    if (!line.bold !== !previous.bold) bytes += line.bold ? BOLD_ON : BOLD_OFF;
    bytes += `${toPrintable(line.text)}\n`;
    previous = line;
  }
  return Buffer.from(`${bytes}${'\n'.repeat(linesToSkip)}${CUT}`, 'latin1');
}

/**
 * Removes control characters, which the printer would execute as commands. Accents are removed, too, and other
 * characters that it can't print become "?".
 */
const toPrintable = (text: string): string =>
  text
    .normalize('NFD')
    .replaceAll(/[\p{Mark}\p{Control}]/gu, '')
    .replaceAll(/[^\x20-\x7e]/gu, '?');
