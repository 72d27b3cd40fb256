import type { ChannelName, Channels, EventName } from '@shared/channels';
import { useCallback, useEffect, useRef, useState } from 'react';

import { isDesktop } from './desktop';
import { errorText, orThrow, type Succeeded } from './errors';
import { useIpc } from './ipc';

export interface RequestState<Data> {
  /** Undefined while there is no data to show yet. If a reload fails, the last data stays. */
  data: Data | undefined;
  /** The message to show if the last attempt failed. Undefined if it succeeded. */
  error: string | undefined;
  loading: boolean;
  reload: () => Promise<void>;
  /** Changes only the data on the screen. The caller sends the request that stores the change. */
  setData: (change: (data: Data) => Data) => void;
}

export interface RequestOptions {
  reloadOn?: readonly EventName[];
  /** How often the data is loaded again, in milliseconds. */
  every?: number;
  /**
   * After `args` change, shows the old data until the new data is loaded. Don't use this for a single customer's data,
   * or staff may see another customer's.
   */
  keepPrevious?: boolean;
}

/** Events that arrive within this many milliseconds cause only one reload. */
const GATHER_MS = 40;

interface Answer<Data> {
  key: string;
  data?: Data;
  error?: string;
}

/** Loads the data for a screen, and loads it again when `args` change. Sends no request while `args` is null. */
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

/** Like `useRequest`, for data that needs several requests. `args` must contain all changing values that `ask` uses. */
export function useLoad<Args extends unknown[], Data>(
  name: string,
  args: Args | null,
  ask: (...args: Args) => Promise<Data>,
  {
    reloadOn = [],
    // Browsers on the network receive no events, so they load the data again every minute.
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
    // Drop this response if it is outdated: a later request has already been answered.
    if (turn < answered.current) return;
    answered.current = turn;
    setAnswer((last) =>
      'error' in outcome
        ? { key, error: outcome.error, data: last.key === key ? last.data : undefined }
        : { key, ...outcome },
    );
    if (turn === asked.current) setReloading(false);
  }, [name, key]);

  // An action may call `reload` after the user has opened another record. The ref makes it load the new record.
  const latestLoad = useRef(load);
  const reload = useCallback(() => {
    setReloading(true);
    return latestLoad.current();
  }, []);

  useEffect(() => {
    latestLoad.current = load;
    void load();
    return function ignoreUnansweredRequests() {
      answered.current = asked.current + 1;
      asked.current += 1;
    };
  }, [load]);

  const events = ['system:reconnected', ...reloadOn].join(' ');
  useEffect(() => {
    let gathering: ReturnType<typeof setTimeout> | undefined;
    // Wait a moment before reloading, so that forty new orders at once cause one or two reloads, not forty.
    const gather = () => {
      gathering ??= setTimeout(() => {
        gathering = undefined;
        void reload();
      }, GATHER_MS);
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
