import { once } from 'node:events';

import type { Invoke } from '@shared/channels';
import type { Session } from '@shared/channels/auth';
import { WebSocket } from 'ws';

import { type Hub, type HubOptions, startHub } from './hub';

export interface Restaurant {
  hub: Hub;
  /** Sends a request to the back end, as a screen does. */
  ask: Invoke;
}

/** Starts the real program with Ana as its owner (PIN 1234). Every page that is then opened is signed in as Ana. */
export async function openRestaurant(options?: HubOptions): Promise<Restaurant> {
  const hub = await startHub(options);
  const ask = await connect(hub);
  const account = { email: 'ana@exemplo.com', password: 'segredo' };
  await ask('auth:registerAdmin', { ...account, name: 'Ana', pin: '1234', isRegister: true });
  const { token, user } = await ask('auth:login', account);
  await ask('store:set', 'token', token);
  await ask('store:set', 'user', user);
  return { hub, ask };
}

interface Answer {
  call: number;
  result: never;
  error?: string;
}

/** Connects to a running hub as one of its own windows, and returns a function that sends requests. */
export async function connect({ url }: Hub): Promise<Invoke> {
  const { host, origin, search } = new URL(url);
  const socket = new WebSocket(`ws://${host}/shell/socket${search}`, { origin });
  await once(socket, 'open');
  const waiting = new Map<number, (answer: Answer) => void>();
  socket.on('message', (data: Buffer) => {
    const answer = JSON.parse(data.toString()) as Answer;
    waiting.get(answer.call)?.(answer);
    waiting.delete(answer.call);
  });
  let lastCall = 0;
  let session: string | undefined;
  return async (channel, ...args) => {
    const call = ++lastCall;
    socket.send(JSON.stringify({ call, channel, args, session }));
    const { error, result } = await new Promise<Answer>((resolve) => waiting.set(call, resolve));
    if (error !== undefined) throw new Error(`${channel}: ${error}`);
    if (channel === 'auth:login') session = (result as Session).token;
    return result;
  };
}
