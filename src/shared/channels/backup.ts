import type { Outcome } from '../types/outcome';

export interface BackupFile {
  filename: string;
  /** When the file was written, as ISO text. */
  date: string;
  /** In bytes. */
  size: number;
  path: string;
}

export interface BackupChannels {
  'backup:create': () => Outcome<{ path: string }>;
  /** The newest first. */
  'backup:list': () => BackupFile[];
  /** After a success the hub restarts with the restored database. */
  'backup:restore': (path: string) => Outcome;
  'backup:delete': (filename: string) => boolean;
  'backup:getFolder': () => string;
}

export interface BackupEvents {}
