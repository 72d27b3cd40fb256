import type { Outcome } from '../types/outcome';

export interface LogFile {
  filename: string;
  /** The name without its ending: a date, for the day logs. */
  date: string;
  size: number;
  path: string;
}

/** What the central server is told of an error. */
export interface ErrorReport {
  errorName?: string;
  errorMessage?: string;
  /** Where it happened: a route, "MainProcess" or "Module:" and a module's word. */
  screen?: string;
  action?: string;
  stackTrace?: string | null;
  componentStack?: string | null;
  extraData?: unknown;
}

export type ErrorReportAnswer = Outcome<{ reportId?: string }>;

interface LogEntry {
  module: string;
  message: string;
  data?: unknown;
}

export interface LoggerChannels {
  'logger:list': () => LogFile[];
  'logger:clean': (days?: number) => Outcome;
  /** Opens the folder of the logs. */
  'logger:export': (path?: string) => { success: true };
  'logger:info': (entry: LogEntry) => { success: true };
  'logger:warn': (entry: LogEntry) => { success: true };
  'logger:error': (entry: { module: string; message: string; error?: unknown }) => { success: true };
}

export interface LoggerEvents {}
