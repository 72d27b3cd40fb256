import { mkdirSync } from 'node:fs';
import { join } from 'node:path';

import sharp from 'sharp';

interface PaperLine {
  text: string;
  centred: boolean;
  bold: boolean;
  tall: boolean;
}

const CUT = '✂';
const PLAIN = { centred: false, bold: false, tall: false };
const COMMANDS: [string, Partial<PaperLine>][] = [
  ['\x1b@', PLAIN],
  ['\x1ba\x00', { centred: false }],
  ['\x1ba\x01', { centred: true }],
  ['\x1bE\x00', { bold: false }],
  ['\x1bE\x01', { bold: true }],
  ['\x1d!\x00', { tall: false }],
  ['\x1d!\x01', { tall: true }],
  ['\x1dV\x01', { text: CUT }],
];

/**
 * Turns a print job's bytes into lines, as a thermal printer does: it applies commands and breaks lines that are too
 * long.
 */
export function readPaper(job: Uint8Array, columns: number): PaperLine[] {
  const lines: PaperLine[] = [];
  let style = PLAIN;
  let rest = Buffer.from(job).toString('latin1');
  while (rest) {
    const [command, { text, ...change }] = COMMANDS.find(([bytes]) => rest.startsWith(bytes)) ?? ['', {}];
    style = { ...style, ...change };
    rest = rest.slice(command.length);
    if (text) lines.push({ ...PLAIN, text });
    if (command) continue;

    const [line = ''] = rest.split('\n', 1);
    if (/\p{Control}/u.test(line)) throw new Error(`Not a printer's command: ${JSON.stringify(line)}`);
    for (let at = 0; at === 0 || at < line.length; at += columns) {
      lines.push({ ...style, text: line.slice(at, at + columns) });
    }
    rest = rest.slice(line.length + 1);
  }
  return lines;
}

/** A print job as plain text. Bold lines begin with "*" and tall ones with "#". */
export function paperText(job: Uint8Array, columns: number): string {
  return readPaper(job, columns)
    .map(({ text, centred, bold, tall }) => {
      const margin = centred ? ' '.repeat(Math.floor((columns - text.length) / 2)) : '';
      return `${tall ? '#' : bold ? '*' : ' '}${margin}${text}`.trimEnd();
    })
    .join('\n');
}

const CELL = { width: 12, height: 30 };
const MARGIN = 24;

/** Draws a print job as a picture of the printed paper. */
export async function drawPaper(job: Uint8Array, columns: number, file: string): Promise<void> {
  const width = columns * CELL.width + 2 * MARGIN;
  let bottom = MARGIN;
  const drawn = readPaper(job, columns).map(({ text, centred, bold, tall }) => {
    const scale = tall ? 2 : 1;
    bottom += CELL.height * scale;
    if (text === CUT) return `<path d="M0 ${bottom} H${width}" stroke="#999" stroke-dasharray="8"/>`;
    const left = MARGIN + (centred ? ((columns - text.length) * CELL.width) / 2 : 0);
    return text
      .split('')
      .map((letter, index) => {
        const place = `translate(${left + index * CELL.width} ${bottom - 8 * scale}) scale(1 ${scale})`;
        return letter === ' '
          ? ''
          : `<text transform="${place}" ${bold ? 'font-weight="bold"' : ''}>${escapeXml(letter)}</text>`;
      })
      .join('');
  });
  const height = bottom + MARGIN;
  await sharp(
    Buffer.from(
      `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" font-family="monospace" font-size="20">
        <rect width="100%" height="100%" fill="#fff"/>${drawn.join('')}</svg>`,
    ),
  )
    .png()
    .toFile(file);
}

/** If the variable PRINT_PREVIEW names a folder, saves a picture of the printed paper there. */
export async function keepPicture(job: Uint8Array, columns: number, name: string): Promise<void> {
  const folder = process.env.PRINT_PREVIEW;
  if (!folder) return;
  mkdirSync(folder, { recursive: true });
  await drawPaper(job, columns, join(folder, `${name.replaceAll(/[^\w-]+/g, '-')}.png`));
}

const escapeXml = (letter: string): string => `&#${letter.codePointAt(0)};`;
