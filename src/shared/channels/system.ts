import type { Outcome } from '../types/outcome';
import type { PostalAddress } from '../types/postal-address';
import type { ErrorReport, ErrorReportAnswer } from './logger';

export interface SystemInfo {
  version: string;
  /** The restaurant's account id at the central server. */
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
  /** Starts the installer and quits ZarnFood. */
  'system:installUpdate': (installer: { filePath: string }) => Outcome;
  'system:getAutoStart': () => { enabled: boolean };
  'system:setAutoStart': (autoStart: { enabled: boolean }) => { success: boolean };
  'system:reportError': (report: ErrorReport) => ErrorReportAnswer;

  'common:openExternalUrl': (url: string) => Outcome;

  'kitchen:open': () => { success: true };
  'kitchen:close': () => { success: true };
  'kitchen:isOpen': () => boolean;

  /** Lets the user choose a picture. Returns the path of ZarnFood's own copy, or null if none was chosen. */
  'app:uploadImage': (folder: 'products' | 'categories' | 'logos') => string | null;
  /** Returns null if the postal code is unknown. Throws an error if no postal code service can be reached. */
  'app:findAddress': (postalCode: string) => PostalAddress | null;
}

export interface SystemEvents {
  /** How much of the update has been downloaded, in per cent. */
  'system:updateProgress': number;
  /** The central server has reported a new version of ZarnFood. */
  'system:versionKnown': undefined;
  /** The page itself raises this event when the back end can be reached again. All data must then be reloaded. */
  'system:reconnected': undefined;
}
