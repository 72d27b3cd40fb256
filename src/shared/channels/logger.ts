import type { Outcome } from '../types/outcome';

export interface LogFile {
  filename: string;
  /** The file's name without its extension. For daily logs this is the date. */
  date: string;
  size: number;
  path: string;
}

/** An error report, as it is sent to the makers of ZarnFood. */
export interface ErrorReport {
  errorName?: string;
  errorMessage?: string;
  /** Where the error happened: a screen's route, "MainProcess", or "Module:" followed by a module's name. */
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
  /** Opens the folder with the log files, so that staff can copy them. */
  'logger:export': () => { success: true };
  'logger:info': (entry: LogEntry) => { success: true };
  'logger:warn': (entry: LogEntry) => { success: true };
  'logger:error': (entry: { module: string; message: string; error?: unknown }) => { success: true };
}

export interface LoggerEvents {}
