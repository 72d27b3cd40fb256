import type { ChannelName, Channels } from '@shared/channels';

import type { CallingWindow } from '../shell/window';
import { type AnyHandler, ipcDispatcher } from './dispatcher';

type Handler<C extends ChannelName> = (
  event: CallingWindow | undefined,
  ...args: Parameters<Channels[C]>
) => ReturnType<Channels[C]> | Promise<ReturnType<Channels[C]>>;

type PostHandlerHook = (channel: string, result: unknown, args: unknown[]) => void;

/** Called after every request that did not fail, in order. A hook handles its own asynchronous failures. */
export const postHandlerHooks: PostHandlerHook[] = [];

const windowChannels = new Map<string, AnyHandler>();
const windowOnlyChannels = new Set<string>();

/**
 * Answers a request channel, from the windows and from inside the back end. `windowOnly` is for what nobody on
 * the network may ask, whatever their session: the owner's account and the sessions kept on this computer.
 */
export function handle<C extends ChannelName>(
  channel: C,
  handler: Handler<C>,
  { windowOnly = false }: { windowOnly?: boolean } = {},
): void {
  const answer: AnyHandler = async (event, ...args) => {
    const result = await handler(event, ...(args as Parameters<Channels[C]>));
    for (const hook of postHandlerHooks) {
      try {
        hook(channel, result, args);
      } catch (error) {
        console.error(`[IPC Register] Erro no postHandlerHook do canal ${channel}:`, error);
      }
    }
    return result;
  };

  ipcDispatcher.register(channel, answer);
  if (windowOnly) windowOnlyChannels.add(channel);
  if (windowChannels.has(channel)) throw new Error(`Já existe um handler para o canal: ${channel}`);
  windowChannels.set(channel, answer);
}

/** Lets `handle` take the channel again. */
export function removeHandler(channel: ChannelName): void {
  windowChannels.delete(channel);
}

/** For the windows' bridge. */
export const getWindowHandler = (channel: string): AnyHandler | undefined => windowChannels.get(channel);

/** For the network's bridge, which must refuse these. */
export const isWindowOnly = (channel: string): boolean => windowOnlyChannels.has(channel);
