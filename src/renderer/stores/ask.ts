import { orThrow, type Succeeded } from '@renderer/lib/errors';
import { ipcClient } from '@renderer/lib/ipc';
import type { ChannelName, Channels } from '@shared/channels';

/** Sends a request for a store. An answer that reports a failure fails like a request that got none. */
export const ask = <C extends ChannelName>(
  channel: C,
  ...args: Parameters<Channels[C]>
): Promise<Succeeded<ReturnType<Channels[C]>>> => orThrow(ipcClient.invoke(channel, ...args));

/** Runs a store's operation, which never throws to its caller: answers whether it succeeded. */
export async function logged(failure: string, action: () => unknown): Promise<boolean> {
  try {
    await action();
    return true;
  } catch (error) {
    console.error(failure, error);
    return false;
  }
}
