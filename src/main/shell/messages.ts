/** The messages between a page of the program and the back end, sent as JSON over the page's WebSocket. */

export type PageMessage =
  /** A request. `session` is the token of the signed-in user. */
  | { call: number; channel: string; args: unknown[]; session?: string }
  /** The user has chosen this file. Its bytes are the next message; `chosen` is the id of the `choose` message. */
  | { chosen: string; name: string }
  /** Sent after the last file. If something failed, `error` says why, and none of the chosen files is used. */
  | { chosen: string; error?: string };

export type ShellMessage =
  | { call: number; result?: unknown }
  /** The request failed. `code` is only set if a rule refused it, not after an internal error. */
  | { call: number; error: string; code?: string }
  | { event: string; payload: unknown }
  | { choose: string; accept: string[]; multiple?: boolean }
  | { notify: DesktopNotification };

export interface DesktopNotification {
  title: string;
  body: string;
}
