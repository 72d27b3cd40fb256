/*
 * Routes each request by its channel name through one Map, which users of the exported instance
 * share. Handlers must be registered before a request arrives; registering a channel again
 * replaces its earlier handler.
 */
import { Refusal } from '@main/utils/errors';

import { type Caller, NOBODY } from './caller';

export type AnyHandler = (caller: Caller, ...args: unknown[]) => unknown;

/** Passes requests from the network, and from inside the back end, to the handlers of their channels. */
export class IpcDispatcher {
  private readonly handlers = new Map<string, AnyHandler>();

  register(channel: string, handler: AnyHandler): void {
    this.handlers.set(String(channel), handler);
  }

  getHandler(channel: string): AnyHandler | undefined {
    return this.handlers.get(String(channel));
  }

  /**
   * Runs the handler with `NOBODY` as its caller, since no caller is given here.
   */
  dispatch(channel: string, ...args: unknown[]): Promise<unknown> {
    return this.dispatchFor(NOBODY, channel, ...args);
  }

  async dispatchFor(caller: Caller, channel: string, ...args: unknown[]): Promise<unknown> {
    const handler = this.getHandler(channel);
    // Inside an async method this throw becomes a rejected promise.
    if (!handler) throw new Refusal(`Nenhum handler registrado para o canal: ${channel}`);
    return handler(caller, ...args);
  }
}

export const ipcDispatcher = new IpcDispatcher();
