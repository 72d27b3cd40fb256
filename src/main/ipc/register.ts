import type { ChannelName, Channels } from '@shared/channels';

import type { Caller } from './caller';
import { type AnyHandler, ipcDispatcher } from './dispatcher';

type Handler<C extends ChannelName> = (
  caller: Caller,
  ...args: Parameters<Channels[C]>
) => ReturnType<Channels[C]> | Promise<ReturnType<Channels[C]>>;

/**
 * Who may send a request besides this computer's own windows: everybody signed in (`staff`), only admins (`managers`),
 * or nobody else (`window`).
 */
export type Access = 'staff' | 'managers' | 'window';

const channels = new Map<string, { answer: AnyHandler; access: Access }>();

/**
 * Registers the handler of a request channel, for requests from windows, from the network and from inside the back end.
 */
export function handle<C extends ChannelName>(channel: C, handler: Handler<C>, access: Access = 'managers'): void {
  const answer: AnyHandler = async (caller, ...args) => handler(caller, ...(args as Parameters<Channels[C]>));

  ipcDispatcher.register(channel, answer);
  if (channels.has(channel)) throw new Error(`Já existe um handler para o canal: ${channel}`);
  channels.set(channel, { answer, access });
}

/** Call this before `handle` to replace a channel's handler, because `handle` throws if the channel already has one. */
export function removeHandler(channel: ChannelName): void {
  channels.delete(channel);
}

export const getWindowHandler = (channel: string): AnyHandler | undefined => channels.get(channel)?.answer;

/** Returns who may send a request. An unknown channel counts as `window`, so it can't be used over the network. */
export const accessTo = (channel: string): Access => channels.get(channel)?.access ?? 'window';
