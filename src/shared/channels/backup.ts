import type { Outcome } from '../types/outcome';

export interface BackupFile {
  filename: string;
  /** When the backup was made, as ISO text. */
  date: string;
  /** The file's size in bytes. */
  size: number;
  path: string;
}

export interface BackupChannels {
  'backup:create': () => Outcome<{ path: string }>;
  /** Lists all backups, the newest first. */
  'backup:list': () => BackupFile[];
  /** Replaces the database by a backup. ZarnFood then restarts. */
  'backup:restore': (path: string) => Outcome;
  'backup:delete': (filename: string) => boolean;
  'backup:getFolder': () => string;
}

export interface BackupEvents {}
