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

  /**
   * Opens a dialog to choose a picture, and copies the picture to ZarnFood's folder. Returns the path of the copy, or
   * null if the user chose no picture.
   */
  'app:uploadImage': (folder: 'products' | 'categories' | 'logos') => string | null;
  /**
   * Returns the address of a postal code, which must have eight digits. Returns null if the code is unknown. Throws an
   * error if no postal code service can be reached.
   */
  'app:findAddress': (postalCode: string) => PostalAddress | null;
}

export interface SystemEvents {
  /** How much of the update has been downloaded, in per cent. */
  'system:updateProgress': number;
  /** The central server has reported a new version of ZarnFood. */
  'system:versionKnown': undefined;
  /**
   * The page raises this event itself when it reaches the back end again after an interruption. All data on the screen
   * must then be loaded again, because ZarnFood may have been restarted or restored from a backup.
   */
  'system:reconnected': undefined;
}
