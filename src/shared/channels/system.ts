import type { Outcome } from '../types/outcome';
import type { PostalAddress } from '../types/postal-address';
import type { ErrorReport, ErrorReportAnswer } from './logger';

export interface SystemInfo {
  version: string;
  /** The restaurant's id at the central server. */
  tenantId: string;
  dbPath: string;
  logPath: string;
  isPackaged: boolean;
  platform: string;
  arch: string;
  userDataPath: string;
}

export interface SystemChannels {
  'system:info': () => SystemInfo;
  'system:getNetworkInfo': () => { localIp: string; port: number; isPackaged: boolean };
  'system:checkUpdate': () => { hasUpdate: boolean; latestVersion: string; error?: string };
  'system:downloadUpdate': () => Outcome<{ path: string }>;
  /** After a success the hub quits and leaves the rest to the installer. */
  'system:installUpdate': (installer: { filePath: string }) => Outcome;
  'system:getAutoStart': () => { enabled: boolean };
  'system:setAutoStart': (autoStart: { enabled: boolean }) => { success: boolean };
  'system:reportError': (report: ErrorReport) => ErrorReportAnswer;

  'common:openExternalUrl': (url: string) => Outcome;

  'kitchen:open': () => { success: true };
  'kitchen:close': () => { success: true };
  'kitchen:isOpen': () => boolean;

  /** Lets the user pick a picture and keeps it. Answers its reference, or null when nothing was chosen. */
  'app:uploadImage': (folder: 'products' | 'categories' | 'logos') => string | null;
  /** Looks up the eight digits of a postal code. Null when it is unknown; fails when nobody could be asked. */
  'app:findAddress': (postalCode: string) => PostalAddress | null;
}

export interface SystemEvents {
  /** How much of the update has arrived, in percent. */
  'system:updateProgress': number;
  /** The central server has told of another version than before. */
  'system:versionKnown': undefined;
  /** The page itself says so: the program may have been restarted, or restored, since it was last heard. */
  'system:reconnected': undefined;
}
