/** What a page and the shell say to each other over the page's connection, as JSON. */

export type PageMessage =
  /** With the token of whoever is signed in. */
  | { call: number; channel: string; args: unknown[]; session?: string }
  /** The file's bytes follow as the next message, and further files after them. */
  | { chosen: string; name: string }
  /** That was all. */
  | { chosen: string; error?: string };

export type ShellMessage =
  | { call: number; result?: unknown }
  /** The code is there where the request was refused, and only there. */
  | { call: number; error: string; code?: string }
  | { event: string; payload: unknown }
  | { choose: string; accept: string[]; multiple?: boolean }
  | { notify: DesktopNotification };

export interface DesktopNotification {
  title: string;
  body: string;
}
