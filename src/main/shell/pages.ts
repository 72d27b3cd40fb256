/*
 * Keeps the set of connected pages and passes messages between them and the back end's handlers.
 * Text that arrives in receive() is either a request for a registered handler or a part of a file
 * choice, and binary data is the content of the file named just before it. A handler that asks for
 * files waits on a promise in `choices` until the page closes that choice or disconnects. Events
 * and notifications go the other way, to the whole set.
 */
import { randomUUID } from 'node:crypto';

import type { EventName, Events } from '@shared/channels';
import type { SessionUser } from '@shared/channels/auth';

import { onAnnounce } from '../events';
import { failureOf } from '../ipc/attempt';
import { getWindowHandler } from '../ipc/register';
import { validateToken } from '../services/auth/session-token';
import { loggerService } from '../services/logger.service';
import { Refusal } from '../utils/errors';
import type { DesktopNotification, PageMessage, ShellMessage } from './messages';
import type { CallingWindow, ChosenFile } from './window';

interface Choice {
  files: ChosenFile[];
  resolve: (files: ChosenFile[]) => void;
  reject: (error: Error) => void;
}

const pages = new Set<Page>();

onAnnounce((event, payload) => tellEveryPage({ event, payload }));

export function showNotification(notification: DesktopNotification): void {
  tellEveryPage({ notify: notification });
}

function tellEveryPage(message: ShellMessage): void {
  const text = JSON.stringify(message);
  for (const page of pages) page.sendText(text);
}

/** A page of ZarnFood that is open on this computer, in a window of the program or in a browser. */
export class Page implements CallingWindow {
  private readonly choices = new Map<string, Choice>();
  /**
   * Set by a message with a name and used up by the next binary message, so both must arrive back
   * to back. If the choice's id is unknown, `choice` is undefined and the bytes are dropped.
   */
  private arrivingFile: { name: string; choice: Choice | undefined } | undefined;

  readonly sendText: (text: string) => void;

  constructor(sendText: (text: string) => void) {
    this.sendText = sendText;
    pages.add(this);
  }

  send<E extends EventName>(event: E, payload: Events[E]): void {
    this.tell({ event, payload });
  }

  async chooseFile({ accept }: { accept: string[] }): Promise<ChosenFile | null> {
    return (await this.choose({ accept }))[0] ?? null;
  }

  chooseFiles({ accept }: { accept: string[] }): Promise<ChosenFile[]> {
    return this.choose({ accept, multiple: true });
  }

  receive(data: string | ArrayBufferLike): void {
    if (typeof data !== 'string') {
      this.arrivingFile?.choice?.files.push({ name: this.arrivingFile.name, bytes: Buffer.from(data) });
      this.arrivingFile = undefined;
      return;
    }
    const message = JSON.parse(data) as PageMessage;
    // Not awaited, because the handler may itself wait for file messages that arrive later through
    // this method.
    if ('call' in message) void this.answer(message);
    else this.takeChoice(message);
  }

  /** Call this when the page was closed or reloaded. Requests still waiting for a file choice receive no files. */
  forget(): void {
    pages.delete(this);
    // The empty list also discards files that have already arrived. chooseFile() turns it into
    // null, so its caller sees the same as after a cancelled dialog.
    for (const choice of this.choices.values()) choice.resolve([]);
  }

  private async answer({ call, channel, args, session }: Extract<PageMessage, { call: number }>): Promise<void> {
    try {
      const handler = getWindowHandler(channel);
      if (!handler) throw new Refusal(`Nenhum handler registrado para o canal: ${channel}`);
      // The session is only checked if the handler calls user(). If the handler returns undefined,
      // JSON.stringify leaves `result` out.
      this.tell({ call, result: await handler({ window: this, user: () => holderOf(session) }, ...args) });
    } catch (error) {
      loggerService.error('IPC', `Falha em ${channel}`, error);
      const { error: text, code = error instanceof Refusal ? 'refused' : undefined } = failureOf(error);
      this.tell({ call, error: text, code });
    }
  }

  private choose(options: { accept: string[]; multiple?: boolean }): Promise<ChosenFile[]> {
    return new Promise((resolve, reject) => {
      const id = randomUUID();
      // There is no time limit. The entry stays until the page sends its closing message or
      // forget() runs.
      this.choices.set(id, { files: [], resolve, reject });
      this.tell({ choose: id, ...options });
    });
  }

  private takeChoice(message: Exclude<PageMessage, { call: number }>): void {
    const choice = this.choices.get(message.chosen);
    if ('name' in message) {
      this.arrivingFile = { name: message.name, choice };
      return;
    }
    this.choices.delete(message.chosen);
    // A second closing message for the same id finds no entry, so it does nothing.
    if (message.error) choice?.reject(new Refusal(message.error));
    else choice?.resolve(choice.files);
  }

  private tell(message: ShellMessage): void {
    this.sendText(JSON.stringify(message));
  }
}

/**
 * Returns the session's user. Expired sessions count too, because on this computer users stay signed in until they
 * close the window.
 */
async function holderOf(session: string | undefined): Promise<SessionUser | undefined> {
  const check = session ? await validateToken(session, { evenExpired: true }) : undefined;
  return check?.valid ? check.user : undefined;
}
