import { isFailure, type Succeeded } from '@renderer/lib/errors';
import { ipcClient } from '@renderer/lib/ipc';
import type { ChannelName, Channels } from '@shared/channels';

/** Sends a request for a store. An answer that reports a failure fails like a request that got none. */
export async function ask<C extends ChannelName>(
  channel: C,
  ...args: Parameters<Channels[C]>
): Promise<Succeeded<ReturnType<Channels[C]>>> {
  const answer = await ipcClient.invoke(channel, ...args);
  if (isFailure(answer)) throw new Error(answer.error);
  return answer as Succeeded<ReturnType<Channels[C]>>;
}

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
