import { orThrow, type Succeeded } from '@renderer/lib/errors';
import { ipcClient } from '@renderer/lib/ipc';
import type { ChannelName, Channels } from '@shared/channels';

/** Sends a request to the back end. Throws an error if the request fails or the response is `{ success: false }`. */
export const ask = <C extends ChannelName>(
  channel: C,
  ...args: Parameters<Channels[C]>
): Promise<Succeeded<ReturnType<Channels[C]>>> => orThrow(ipcClient.invoke(channel, ...args));

export async function tryAndLog(logText: string, action: () => unknown): Promise<boolean> {
  try {
    await action();
    return true;
  } catch (error) {
    console.error(logText, error);
    return false;
  }
}
