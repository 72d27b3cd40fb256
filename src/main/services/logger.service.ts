import { existsSync, mkdirSync } from 'node:fs';
import { readdir, stat, unlink } from 'node:fs/promises';
import { join } from 'node:path';

import { Refusal } from '@main/utils/errors';
import type { ErrorReport, LogFile } from '@shared/channels/logger';
import pino from 'pino';

import { appVersion } from '../config/paths';
import { redact, redactBody, redactText } from '../utils/redact';
import { dayLogFile, logsFolder } from './logging/log-files';
import { LogFormatterDaemon } from './logging/log-formatter';

type Level = 'debug' | 'info' | 'warn' | 'error';
type Members = Record<string, unknown>;
type HeaderRecord = Record<string, string>;

const LEVELS = ['trace', 'debug', 'info', 'warn', 'error', 'fatal', 'silent'];
const DAY_MS = 24 * 60 * 60 * 1000;
/** While the disk is full, at most this many bytes of new log lines are kept in memory. */
const LONGEST_BACKLOG = 16 * 1024 * 1024;
/**
 * The log line's own fields. A logged object that contains one of these names is written to the field `data`, so that
 * it overwrites none of them.
 */
const LINE_MEMBERS = ['level', 'time', 'env', 'version', 'module', 'msg'];

/**
 * Writes the back end's log. To avoid import cycles, this file imports the database only inside functions, and gets the
 * error reporter through `reportErrorsTo`.
 */
class LoggerService {
  private readonly file = openDayLog();
  private readonly log = pino(
    {
      level: LEVELS.includes(process.env.LOG_LEVEL ?? '') ? process.env.LOG_LEVEL : 'debug',
      base: { env: process.env.NODE_ENV, version: appVersion },
      timestamp: () => `,"time":"${localTime(new Date())}"`,
    },
    this.file ?? { write: () => {} },
  );
  private sendReport: ((report: ErrorReport) => Promise<unknown>) | undefined;

  constructor() {
    this.captureConsole();
    LogFormatterDaemon.initialize();
  }

  info(module: string, message: string, data?: unknown): void {
    this.write('info', { module, ...asMembers(data) }, message);
  }

  warn(module: string, message: string, data?: unknown): void {
    this.write('warn', { module, ...asMembers(data) }, message);
  }

  debug(module: string, message: string, data?: unknown): void {
    this.write('debug', { module, ...asMembers(data) }, message);
  }

  /**
   * Logs an error and reports it to the central server. A `Refusal` isn't reported, because it isn't a fault in the
   * program.
   */
  error(module: string, message: string, error?: unknown): void {
    if (error instanceof Refusal) return this.info(module, `${message}: ${error.message}`);
    this.write('error', { module, error: redact(error) }, message);

    const detail = error instanceof Error ? error.message : error;
    this.report({
      errorName: error instanceof Error ? error.name : `${module}Error`,
      errorMessage: `${module}: ${message}${typeof detail === 'string' ? ` - ${detail}` : ''}`,
      stackTrace: error instanceof Error ? error.stack : null,
      screen: `Module:${module}`,
      action: `LoggerService.${module}`,
    });
  }

  logHttpRequest(module: string, method: string, url: string, headers?: HeaderRecord, body?: unknown): void {
    const address = redactText(url);
    const members = { method, url: address, headers: redact(headers ?? {}), bodySize: sizeOf(body) };
    this.write('debug', { module, type: 'HTTP_REQUEST', ...members }, `HTTP ${method} ${address}`);
    if (body) this.write('debug', { module, type: 'HTTP_REQUEST_BODY' }, JSON.stringify(redactBody(body)));
  }

  logHttpResponse(
    module: string,
    method: string,
    url: string,
    status: number,
    headers?: HeaderRecord,
    body?: unknown,
    duration?: number,
  ): void {
    const address = redactText(url);
    const members = {
      method,
      url: address,
      status,
      duration: milliseconds(duration),
      headers: redact(headers ?? {}),
      responseSize: sizeOf(body),
    };
    this.write('info', { module, type: 'HTTP_RESPONSE', ...members }, `HTTP ${method} ${address} -> ${status}`);
    if (body) this.write('debug', { module, type: 'HTTP_RESPONSE_BODY' }, JSON.stringify(redactBody(body)));
  }

  /**
   * Logs a failed request, but doesn't report it to the central server, because it isn't a fault in the program. Status
   * 0 means no response.
   */
  logHttpError(module: string, method: string, url: string, status: number, error: unknown, duration?: number): void {
    const address = redactText(url);
    const members = { method, url: address, status, duration: milliseconds(duration), error: redact(error) };
    this.write('error', { module, type: 'HTTP_ERROR', ...members }, `HTTP ${method} ${address} FAILED (${status})`);
  }

  logDataReceived(module: string, source: string, data: unknown, size = sizeOf(data)): void {
    this.write('debug', { module, type: 'DATA_RECEIVED', source, size }, `Data received from ${source}`);
    this.write('debug', { module, type: 'DATA_RECEIVED_PAYLOAD' }, JSON.stringify(redactBody(data)));
  }

  /** Sets the function that sends errors to the central server. If that function fails itself, its error is ignored. */
  reportErrorsTo(send: (report: ErrorReport) => Promise<unknown>): void {
    this.sendReport = send;
  }

  getLogPath(): string {
    return logsFolder;
  }

  async getLogFolder(): Promise<string> {
    const { readSetting } = await import('../db/settings');
    return readSetting('log_folder') || logsFolder;
  }

  /** Deletes old log files. If a file can't be deleted, the error is thrown after the other files have been deleted. */
  async cleanOldLogs(days?: number): Promise<void> {
    const { readSetting } = await import('../db/settings');
    const keepDays = days ?? readSetting('log_keep_days');
    if (typeof keepDays !== 'number' || !(keepDays >= 0)) throw new Refusal('Número de dias de logs inválido');

    const folder = await this.getLogFolder();
    if (!existsSync(folder)) return;
    const failures: unknown[] = [];
    for (const filename of await logFilesIn(folder)) {
      try {
        const path = join(folder, filename);
        const { mtimeMs } = await stat(path);
        if ((Date.now() - mtimeMs) / DAY_MS <= keepDays) continue;
        await unlink(path);
        if (path === dayLogFile) this.file?.reopen();
        this.info('Logger', `Old log removed: ${filename}`);
      } catch (error) {
        failures.push(error);
      }
    }
    if (failures.length > 0) throw failures[0];
  }

  /** The log files: first those without a date in their name, then the daily ones, the newest first. */
  async listLogs(): Promise<LogFile[]> {
    const files = await Promise.all(
      (await logFilesIn(logsFolder)).map(async (filename) => {
        const path = join(logsFolder, filename);
        return { filename, date: filename.slice(0, -'.log'.length), size: (await stat(path)).size, path };
      }),
    );
    return files.sort((a, b) => b.date.localeCompare(a.date));
  }

  private write(level: Level, members: Members, message: string): void {
    try {
      this.log[level](members, redactText(message));
    } catch {
      // A failed log entry must not make the caller fail, such as an order that is being saved.
    }
  }

  private report(report: ErrorReport): void {
    void this.sendReport?.(report).catch(() => {});
  }

  /** Copies everything that the back end prints with `console` into the log. */
  private captureConsole(): void {
    const levels = { log: 'info', info: 'info', warn: 'warn', error: 'error' } as const;
    for (const method of ['log', 'info', 'warn', 'error'] as const) {
      const print = console[method].bind(console);
      console[method] = (...printed: unknown[]) => {
        print(...printed);
        const message = printed.map(asText).join(' ');
        if (method === 'error') this.consoleError(printed, message);
        else this.write(levels[method], { source: 'console' }, message);
      };
    }
  }

  private consoleError(printed: unknown[], message: string): void {
    const error = printed.find((value) => value instanceof Error);
    this.write('error', { source: 'console', error: redact(error ?? null) }, message);
    this.report({
      errorName: error?.name ?? 'ConsoleError',
      errorMessage: message,
      stackTrace: error?.stack ?? null,
      screen: 'MainProcess',
      action: typeof printed[0] === 'string' ? printed[0].slice(0, 100) : 'Console Error',
    });
  }
}

/** Opens today's log file. Entries are written synchronously, so that the last ones before a crash aren't lost. */
function openDayLog() {
  try {
    mkdirSync(logsFolder, { recursive: true });
    const file = pino.destination({ dest: dayLogFile, sync: true, maxLength: LONGEST_BACKLOG });
    file.on('error', () => {}); // when the disk is full, the lines stay in memory and are written with the next ones
    return file;
  } catch (error) {
    console.error('[Logger] O log do dia não pôde ser aberto:', error);
    return undefined;
  }
}

function localTime(now: Date): string {
  const ahead = -now.getTimezoneOffset();
  const [hours, minutes] = [Math.abs(ahead) / 60, Math.abs(ahead) % 60].map((part) =>
    String(Math.trunc(part)).padStart(2, '0'),
  );
  const wallClock = new Date(now.getTime() + ahead * 60_000).toISOString().slice(0, -1);
  return `${wallClock}${ahead < 0 ? '-' : '+'}${hours}:${minutes}`;
}

function asMembers(data: unknown): Members {
  if (!data) return {};
  const safe = redact(data);
  if (data instanceof Error) return { error: safe };
  const isRecord = typeof safe === 'object' && safe !== null && !Array.isArray(safe);
  return isRecord && !LINE_MEMBERS.some((name) => name in safe) ? (safe as Members) : { data: safe };
}

/** A value that was printed with `console`, as text for the log line's message. */
function asText(value: unknown): string {
  if (typeof value === 'string') return value;
  if (typeof value !== 'object' || value === null) return String(value);
  if (value instanceof Error) return `${value.name}: ${value.message}`;
  return JSON.stringify(redact(value));
}

function sizeOf(value: unknown): number {
  if (!value) return 0;
  if (ArrayBuffer.isView(value)) return value.byteLength;
  try {
    return JSON.stringify(value)?.length ?? 0;
  } catch {
    return 0;
  }
}

const milliseconds = (duration?: number) => (duration ? `${duration}ms` : undefined);

const logFilesIn = async (folder: string) => (await readdir(folder)).filter((name) => name.endsWith('.log'));

export const loggerService = new LoggerService();
