import type { ChannelName, Channels, EventName } from '@shared/channels';
import { useCallback, useEffect, useRef, useState } from 'react';

import { isDesktop } from './desktop';
import { errorText, orThrow, type Succeeded } from './errors';
import { useIpc } from './ipc';

export interface RequestState<Data> {
  /** Undefined until the first answer for the present arguments. A later failure leaves it as it was. */
  data: Data | undefined;
  /** Why the last attempt failed, in readable words. */
  error: string | undefined;
  loading: boolean;
  reload: () => Promise<void>;
  /** Shows a change before the back end has answered it. */
  setData: (change: (data: Data) => Data) => void;
}

export interface RequestOptions {
  /** Asks again whenever one of these events arrives. */
  reloadOn?: readonly EventName[];
  /** Asks again after so many milliseconds. Browsers on the network hear no events: they ask every minute in their place. */
  every?: number;
  /** Shows the last answer while other arguments load: pages and filters of one list, never another customer's data. */
  keepPrevious?: boolean;
}

/** What follows an event so closely belongs to it. */
const GATHERED_MS = 40;

interface Answer<Data> {
  key: string;
  data?: Data;
  error?: string;
}

/**
 * Loads what a screen shows, and loads it again when the arguments change:
 *
 *     const orders = useRequest(IpcChannel.ORDERS_LIST, [{ status }], { reloadOn: ['order:new'] });
 *
 * With null for the arguments nothing is asked yet.
 */
export function useRequest<C extends ChannelName>(
  channel: C,
  args: Parameters<Channels[C]> | null,
  options?: RequestOptions,
): RequestState<Succeeded<Awaited<ReturnType<Channels[C]>>>> {
  type Data = Succeeded<Awaited<ReturnType<Channels[C]>>>;
  const { invoke } = useIpc();
  const ask = async (...sent: Parameters<Channels[C]>) => (await orThrow(invoke(channel, ...sent))) as Data;
  return useLoad<Parameters<Channels[C]>, Data>(channel, args, ask, options);
}

/** The same for what several requests make up. `ask` depends on nothing but the name and the arguments. */
export function useLoad<Args extends unknown[], Data>(
  name: string,
  args: Args | null,
  ask: (...args: Args) => Promise<Data>,
  {
    reloadOn = [],
    every = reloadOn.length > 0 && !isDesktop() ? 60_000 : undefined,
    keepPrevious,
  }: RequestOptions = {},
): RequestState<Data> {
  const { on } = useIpc();
  const key = JSON.stringify([name, args]);
  const [answer, setAnswer] = useState<Answer<Data>>({ key: '' });
  const [reloading, setReloading] = useState(false);
  const asked = useRef(0);
  const answered = useRef(0);
  const latestAsk = useRef(ask);
  useEffect(() => {
    latestAsk.current = ask;
  });

  const load = useCallback(async () => {
    const [, sent] = JSON.parse(key) as [string, Args | null];
    if (!sent) return;
    const turn = ++asked.current;
    let outcome: { data: Data } | { error: string };
    try {
      outcome = { data: await latestAsk.current(...sent) };
    } catch (error) {
      console.error(`Erro ao carregar ${name}:`, error);
      outcome = { error: errorText(error) };
    }
    // A slow answer never replaces a newer one, nor one to another question.
    if (turn < answered.current) return;
    answered.current = turn;
    setAnswer((last) =>
      'error' in outcome
        ? { key, error: outcome.error, data: last.key === key ? last.data : undefined }
        : { key, ...outcome },
    );
    if (turn === asked.current) setReloading(false);
  }, [name, key]);

  // An action may end after the screen has turned to something else: then that is what gets loaded again.
  const latestLoad = useRef(load);
  const reload = useCallback(() => {
    setReloading(true);
    return latestLoad.current();
  }, []);

  useEffect(() => {
    latestLoad.current = load;
    void load();
    return () => {
      answered.current = asked.current + 1;
      asked.current += 1;
    };
  }, [load]);

  const events = ['system:reconnected', ...reloadOn].join(' ');
  useEffect(() => {
    let gathering: ReturnType<typeof setTimeout> | undefined;
    // Forty orders at once are read once or twice, not forty times.
    const gather = () => {
      gathering ??= setTimeout(() => {
        gathering = undefined;
        void reload();
      }, GATHERED_MS);
    };
    const stops = events.split(' ').map((event) => on(event as EventName, gather));
    return () => {
      clearTimeout(gathering);
      stops.forEach((stop) => stop());
    };
  }, [on, events, reload]);

  useEffect(() => {
    if (!every) return;
    const timer = setInterval(() => void reload(), every);
    return () => clearInterval(timer);
  }, [every, reload]);

  const setData = useCallback((change: (data: Data) => Data) => {
    setAnswer((last) => (last.data === undefined ? last : { ...last, data: change(last.data) }));
  }, []);

  const current = answer.key === key;
  return {
    data: current || keepPrevious ? answer.data : undefined,
    error: current ? answer.error : undefined,
    loading: args !== null && (!current || reloading),
    reload,
    setData,
  };
}
