/** The messages between a page of the program and the back end, sent as JSON over the page's WebSocket. */

export type PageMessage =
  /** A request. Its answer has the same number in `call`. `session` is the token of the signed-in user. */
  | { call: number; channel: string; args: unknown[]; session?: string }
  /**
   * A file that the user has chosen. The next message contains its bytes. `chosen` is the id from the `choose` request.
   */
  | { chosen: string; name: string }
  /** Sent after the last file. If something failed, `error` says why, and none of the chosen files is used. */
  | { chosen: string; error?: string };

export type ShellMessage =
  | { call: number; result?: unknown }
  /**
   * The request failed. `code` says why it was refused, such as "register_closed". After an internal error, `code` is
   * missing.
   */
  | { call: number; error: string; code?: string }
  | { event: string; payload: unknown }
  /** Asks the page to let the user choose files. `choose` is the id of this request. */
  | { choose: string; accept: string[]; multiple?: boolean }
  | { notify: DesktopNotification };

export interface DesktopNotification {
  title: string;
  body: string;
}
