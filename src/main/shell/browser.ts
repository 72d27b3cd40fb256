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

/** The path of the first Chrome, Edge or other Chromium browser that is installed. */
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

/** As root, Chromium only starts without its sandbox. `--test-type` hides its warning about that in each window. */
export const sandboxArguments = (): string[] => (process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []);

/** Turns off the address bar's suggestions. Preparing them slows down the start, even of a window without that bar. */
export const WITHOUT_SUGGESTIONS = '--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup';

/** True if both URLs mean the same file. On Windows, the browser writes the drive as "C:", and Node may write "c:". */
export const isSameFile = (url: string, other: string): boolean => withoutDriveCase(url) === withoutDriveCase(other);

const withoutDriveCase = (url: string): string =>
  url.replace(/^file:\/\/\/[a-z]:/i, (beginning) => beginning.toLowerCase());
