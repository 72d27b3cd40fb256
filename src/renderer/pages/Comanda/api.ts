import { browserSession } from '@renderer/lib/browser-session';
import { RequestRefused } from '@renderer/lib/refusals';
import { type ApiError, COMANDA_API_BASE, type WaiterApi } from '@shared/waiter-api';
import { useCallback, useState } from 'react';

import { reach } from './connection';
import { askForPin } from './navigation';

/** Reading gets a longer timeout than sending, because the menu is long and can't be used until all of it is there. */
const READ_TIMEOUT_MS = 45_000;
const SEND_TIMEOUT_MS = 15_000;

export type Call = keyof WaiterApi;
export type Answer<C extends Call> = ReturnType<WaiterApi[C]>;

interface Details<C extends Call> {
  /** Replaces `:number` or `:id` in the path: the table's number or the order's id. */
  of?: number;
  body?: Parameters<WaiterApi[C]>[0];
  /** The session token to send, by default that of the signed-in waiter. */
  session?: string;
}

/** Sends a request to the restaurant's computer. Every error that it throws has a text for the waiter. */
export async function ask<C extends Call>(call: C, { of, body, session }: Details<C> = {}): Promise<Answer<C>> {
  const [method, path] = call.split(' ') as [string, string];
  const token = session ?? browserSession.token();
  const { ok, status, answer } = await reach(COMANDA_API_BASE + path.replace(/:\w+/, String(of)), {
    method,
    body: JSON.stringify(body),
    headers: { 'Content-Type': 'application/json', ...(token && { Authorization: `Bearer ${token}` }) },
    timeoutMs: method === 'GET' ? READ_TIMEOUT_MS : SEND_TIMEOUT_MS,
  });
  if (status === 401 && call !== 'POST /auth') {
    // Don't expire the new session if the waiter has signed in again since this request was sent.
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

/** For components: `request` calls the waiter API as `ask` does, and `loading` is true while a request is running. */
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
