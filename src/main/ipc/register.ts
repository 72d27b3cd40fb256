import type { ChannelName, Channels } from '@shared/channels';

import type { Caller } from './caller';
import { type AnyHandler, ipcDispatcher } from './dispatcher';

type Handler<C extends ChannelName> = (
  caller: Caller,
  ...args: Parameters<Channels[C]>
) => ReturnType<Channels[C]> | Promise<ReturnType<Channels[C]>>;

/**
 * Who on the restaurant's network may ask: `staff`, whoever is signed in; `managers`, users and team members with the
 * role `admin`; or nobody there, only a `window` of this computer, which may ask everything.
 */
export type Access = 'staff' | 'managers' | 'window';

const channels = new Map<string, { answer: AnyHandler; access: Access }>();

/** Answers a request channel, from the windows, from the network and from inside the back end. */
export function handle<C extends ChannelName>(channel: C, handler: Handler<C>, access: Access = 'managers'): void {
  const answer: AnyHandler = async (caller, ...args) => handler(caller, ...(args as Parameters<Channels[C]>));

  ipcDispatcher.register(channel, answer);
  if (channels.has(channel)) throw new Error(`Já existe um handler para o canal: ${channel}`);
  channels.set(channel, { answer, access });
}

/** Lets `handle` take the channel again. */
export function removeHandler(channel: ChannelName): void {
  channels.delete(channel);
}

/** For the windows' bridge. */
export const getWindowHandler = (channel: string): AnyHandler | undefined => channels.get(channel)?.answer;

/** For the network's bridge. A channel that nobody answers is nobody's to ask. */
export const accessTo = (channel: string): Access => channels.get(channel)?.access ?? 'window';
