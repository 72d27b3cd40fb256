import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const LINUX_COMMANDS = [
  'google-chrome',
  'google-chrome-stable',
  'chromium',
  'chromium-browser',
  'microsoft-edge',
  'microsoft-edge-stable',
  'brave-browser',
];

const MAC_PROGRAMS = ['Google Chrome', 'Microsoft Edge', 'Chromium', 'Brave Browser'];

const WINDOWS_PROGRAMS = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
  'Chromium\\Application\\chrome.exe',
  'BraveSoftware\\Brave-Browser\\Application\\brave.exe',
];

/** The first browser of the Chromium family on this computer. */
export const findBrowser = (): string | undefined => candidates().find((path) => existsSync(path));

function candidates(): string[] {
  if (process.platform === 'win32') {
    const folders = [process.env.PROGRAMFILES, process.env['PROGRAMFILES(X86)'], process.env.LOCALAPPDATA];
    return WINDOWS_PROGRAMS.flatMap((program) => folders.map((folder) => join(folder ?? 'C:\\', program)));
  }
  if (process.platform === 'darwin') {
    return MAC_PROGRAMS.map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`);
  }
  const folders = (process.env.PATH ?? '').split(delimiter);
  return LINUX_COMMANDS.flatMap((command) => folders.map((folder) => join(folder, command)));
}

/** Chromium refuses its sandbox to root; `--test-type` keeps it from complaining about that in each window. */
export const sandboxArguments = (): string[] => (process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []);

/** Not even a window without an address bar starts quickly while the browser prepares that bar's suggestions. */
export const WITHOUT_SUGGESTIONS = '--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup';

/** The browser writes a drive as "C:", Node as it was given. */
export const isSameFile = (url: string, other: string): boolean => withoutDriveCase(url) === withoutDriveCase(other);

const withoutDriveCase = (url: string): string =>
  url.replace(/^file:\/\/\/[a-z]:/i, (beginning) => beginning.toLowerCase());
