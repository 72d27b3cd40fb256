import { appendFileSync, closeSync, existsSync, openSync, readSync, statSync } from 'node:fs';

import { format } from 'date-fns/format';

import { dayLogFile, readableLogFile } from './log-files';

const EVERY_MS = 500;
/**
 * The most bytes of the log that are read at once, every `EVERY_MS`. Reading more would block the back end for too
 * long.
 */
const LARGEST_READ = 512 * 1024;
const LINE_FEED = 0x0a;

const LEVELS: Record<string, string> = {
  10: '🔍 RASTREAMENTO',
  20: '🐛 DEBUG',
  30: '✓ INFORMAÇÃO',
  40: '⚠️ AVISO',
  50: '❌ ERRO',
  60: '🛑 CRÍTICO',
};

const LABELS: Record<string, string> = {
  method: 'Método HTTP',
  url: 'URL',
  status: 'Status HTTP',
  duration: 'Duração',
  headers: 'Headers',
  body: 'Corpo',
  bodySize: 'Tamanho do Corpo',
  responseSize: 'Tamanho da Resposta',
  error: 'Erro',
  stack: 'Stack Trace',
  resource: 'Recurso',
  attempt: 'Tentativa',
  totalAttempts: 'Total de Tentativas',
  intervalMs: 'Intervalo (ms)',
  message: 'Mensagem',
  source: 'Origem',
  data: 'Dados',
  count: 'Quantidade',
  email: 'Email',
  phone: 'Telefone',
};

const NOT_LISTED = new Set('msg time level version module type source timestamp pid hostname env v'.split(' '));

/** Copies the entries of the day log, which are JSON, to a second file in a form that is easy to read. */
export class LogFormatterDaemon {
  private readonly dayLog: string;
  private readonly readableLog: string;
  /** How many bytes of the day log have been read. */
  private position = 0;
  /** The beginning of the last line, if the last pass ended in the middle of it. */
  private unfinished: Buffer = Buffer.alloc(0);

  constructor(dayLog: string, readableLog: string) {
    this.dayLog = dayLog;
    this.readableLog = readableLog;
    // If the readable log exists, an earlier run has already copied the older entries, so copying starts at the day
    // log's end.
    if (existsSync(readableLog)) this.position = statSync(dayLog).size;
  }

  static initialize(): void {
    try {
      if (existsSync(dayLogFile)) new LogFormatterDaemon(dayLogFile, readableLogFile).startMonitoring();
    } catch (error) {
      console.error('[LogFormatterDaemon] Erro ao inicializar:', error);
    }
  }

  startMonitoring(): void {
    this.processNewLogs();
    setInterval(() => this.processNewLogs(), EVERY_MS).unref();
    process.once('exit', () => this.processNewLogs());
  }

  processNewLogs(): void {
    try {
      const { size } = statSync(this.dayLog);
      if (size < this.position) this.startAgain(); // the day log was deleted, and a new one has begun
      if (size === this.position) return;

      const read = readBytes(this.dayLog, this.position, Math.min(size - this.position, LARGEST_READ));
      const lastLineFeed = read.lastIndexOf(LINE_FEED);
      const lines = Buffer.concat([this.unfinished, read.subarray(0, lastLineFeed + 1)]);
      if (lastLineFeed >= 0) appendFileSync(this.readableLog, formatLines(lines.toString('utf8')));

      this.unfinished = lastLineFeed >= 0 ? Buffer.from(read.subarray(lastLineFeed + 1)) : Buffer.concat([lines, read]);
      this.position += read.length;
    } catch {
      // The next pass tries again. Logging the error would make the log longer with each failed attempt.
    }
  }

  private startAgain(): void {
    this.position = 0;
    this.unfinished = Buffer.alloc(0);
  }
}

function readBytes(path: string, position: number, length: number): Buffer {
  const file = openSync(path, 'r');
  try {
    const buffer = Buffer.alloc(length);
    return buffer.subarray(0, readSync(file, buffer, 0, length, position));
  } finally {
    closeSync(file);
  }
}

const formatLines = (text: string) =>
  text
    .split('\n')
    .filter((line) => line.trim())
    .map(formatLine)
    .join('');

function formatLine(line: string): string {
  try {
    const entry: unknown = JSON.parse(line);
    if (typeof entry === 'object' && entry !== null) return formatEntry(entry as Record<string, unknown>);
  } catch {
    // The line isn't JSON: it is copied unchanged.
  }
  return `${line}\n`;
}

function formatEntry(entry: Record<string, unknown>): string {
  const details = Object.entries(entry).filter(([name]) => !NOT_LISTED.has(name));
  return [
    `┌─ ${timeOfDay(entry.time)} │ ${LEVELS[String(entry.level)] ?? '❓ DESCONHECIDO'}`,
    `│ Módulo: ${String(entry.module || 'Sistema')}${entry.type ? ` [${String(entry.type)}]` : ''}`,
    ...(entry.msg ? [`│ Mensagem: ${String(entry.msg)}`] : []),
    ...(details.length > 0 ? ['│ Detalhes:'] : []),
    ...details.map(([name, value]) => `│   • ${traduzirCampo(name)}: ${formatarValor(value)}`),
    '└─\n',
  ].join('\n');
}

function timeOfDay(time: unknown): string {
  if (time === undefined || time === null) return '??:??:??';
  const date = new Date(String(time));
  const isMoment = String(time).includes('T') && !Number.isNaN(date.getTime());
  return isMoment ? format(date, 'HH:mm:ss.SSS') : String(time);
}

const traduzirCampo = (name: string) =>
  Object.hasOwn(LABELS, name) ? LABELS[name] : name.charAt(0).toUpperCase() + name.slice(1);

function formatarValor(value: unknown): string {
  if (value === null) return '(vazio)';
  if (typeof value === 'boolean') return value ? 'Sim' : 'Não';
  if (typeof value === 'object') return onItsOwnLines(JSON.stringify(value, null, 2));
  const text = String(value);
  return typeof value === 'string' && /^[[{].*[\]}]$/s.test(text) ? `\n│     ${text}` : text;
}

const onItsOwnLines = (json: string) => `\n${json.replace(/^/gm, '│     ')}`;
