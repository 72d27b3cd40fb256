import type { CallingWindow } from '@main/shell/window';
import { Refusal } from '@main/utils/errors';

export type AnyHandler = (event: CallingWindow | undefined, ...args: unknown[]) => unknown;

/** Finds a request's handler by its channel's name, for callers inside the back end and for the windows alike. */
export class IpcDispatcher {
  private readonly handlers = new Map<string, AnyHandler>();

  register(channel: string, handler: AnyHandler): void {
    this.handlers.set(String(channel), handler);
  }

  getHandler(channel: string): AnyHandler | undefined {
    return this.handlers.get(String(channel));
  }

  async dispatch(channel: string, ...args: unknown[]): Promise<unknown> {
    const handler = this.getHandler(channel);
    if (!handler) throw new Refusal(`Nenhum handler registrado para o canal: ${channel}`);
    return handler(undefined, ...args);
  }
}

export const ipcDispatcher = new IpcDispatcher();
