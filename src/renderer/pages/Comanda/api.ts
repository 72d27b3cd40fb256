import { browserSession } from '@renderer/lib/browser-session';
import { RequestRefused } from '@renderer/lib/refusals';
import { type ApiError, COMANDA_API_BASE, type WaiterApi } from '@shared/waiter-api';
import { useCallback, useState } from 'react';

import { reach } from './connection';
import { askForPin } from './navigation';

/** The menu is long, and half of it is of no use. */
const READING_MS = 45_000;
const SENDING_MS = 15_000;

export type Call = keyof WaiterApi;
export type Answer<C extends Call> = ReturnType<WaiterApi[C]>;

interface Details<C extends Call> {
  /** The table's number or the order's id. */
  of?: number;
  body?: Parameters<WaiterApi[C]>[0];
  /** The session of somebody else, who asked for this before they signed out. */
  session?: string;
}

/** Asks the restaurant's computer. Whatever fails has a text for the waiter. */
export async function ask<C extends Call>(call: C, { of, body, session }: Details<C> = {}): Promise<Answer<C>> {
  const [method, path] = call.split(' ') as [string, string];
  const token = session ?? browserSession.token();
  const { ok, status, answer } = await reach(COMANDA_API_BASE + path.replace(/:\w+/, String(of)), {
    method,
    body: JSON.stringify(body),
    headers: { 'Content-Type': 'application/json', ...(token && { Authorization: `Bearer ${token}` }) },
    patienceMs: method === 'GET' ? READING_MS : SENDING_MS,
  });
  if (status === 401 && call !== 'POST /auth') {
    // Somebody may have signed in while this was on its way.
    if (browserSession.token() === token) browserSession.expire();
    if (!session) askForPin();
    throw new SessionExpired();
  }
  if (!ok) {
    const { error, code } = (answer ?? {}) as Partial<ApiError>;
    throw new RequestRefused({ success: false, error: error || 'Erro na requisição', code });
  }
  return answer as Answer<C>;
}

export class SessionExpired extends Error {
  constructor() {
    super('Sessão expirada');
  }
}

/** For what a button sends: `loading` until it is answered. */
export function useWaiterApi() {
  const [loading, setLoading] = useState(false);
  const request = useCallback(async <C extends Call>(call: C, details?: Details<C>): Promise<Answer<C>> => {
    setLoading(true);
    try {
      return await ask(call, details);
    } finally {
      setLoading(false);
    }
  }, []);
  return { request, loading };
}
