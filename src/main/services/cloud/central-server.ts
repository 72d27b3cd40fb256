import { APP_CONFIG } from '@main/config/app.config';
import { PartnerClock } from '@main/utils/clock';
import { messageOf, Refusal, statusText } from '@main/utils/errors';
import { cloudAccount } from '@shared/schemas/cloud-account';
import { isRecord, readJson } from '@shared/utils/json';
import { z } from 'zod';

import { loggerService } from '../logger.service';

/**
 * What came of a call. Only the server's own "no" counts as a refusal: behind an error page or a connection that broke
 * it may think anything, and the restaurant works on without it.
 */
export type CentralAnswer<Reply> =
  | { kind: 'accepted'; reply: Reply }
  /** It answered in good order, but not that it did what was asked. */
  | { kind: 'declined'; error?: string; answer?: unknown }
  /** With wrong credentials no other try will do; any other refusal may pass. */
  | { kind: 'refused'; status: number; error?: string; answer?: unknown; wrongCredentials: boolean }
  /** No connection, too late, a failure of its own, or something that isn't JSON. */
  | { kind: 'unanswered'; error: string; status?: number; answer?: unknown };

interface Call<Reply> {
  body?: object;
  /** The cloud account's token, where the call acts for the account. */
  token?: string;
  /** Until the answer begins, and between its parts: one that carries a whole menu takes long on a slow line. */
  timeoutMs: number;
  /** Reads an accepting answer. */
  reply: z.ZodType<Reply>;
}

const success = { success: z.literal(true) };
const signInReply = cloudAccount.extend({
  ...success,
  // Its yes opens this computer: whoever merely says "success" isn't the server.
  token: z.string().min(1),
  // Read only where a menu is taken over from the cloud.
  digitalMenuConfig: z.unknown().optional(),
  digitalMenuCategories: z.unknown().optional(),
});
export type SignInReply = z.infer<typeof signInReply>;

export interface CloudCredentials {
  email: string;
  password: string;
  /** Given by registrations only: whether the account is new. */
  isRegister?: boolean;
}

export interface CloudProfileChange {
  name?: string;
  email?: string;
  oldPassword?: string;
  newPassword?: string;
}

/** Speaks to the one server behind every restaurant. It never throws: what went wrong is in the answer. */
export class CentralServer {
  /** What the server dates goes by it, also what it hands on of others. */
  readonly clock = new PartnerClock();
  private readonly baseUrl: string;
  private readonly fetch: typeof globalThis.fetch;
  private readonly patience: number;

  /** `patience` stretches or shortens every time-out. */
  constructor({ baseUrl, fetch = globalThis.fetch, patience = 1 }: CentralServerOptions) {
    this.baseUrl = baseUrl;
    this.fetch = fetch;
    this.patience = patience;
  }

  signIn(credentials: CloudCredentials, timeoutMs = 10_000): Promise<CentralAnswer<SignInReply>> {
    return this.post('/auth/register-or-verify', { body: credentials, timeoutMs, reply: signInReply });
  }

  updateProfile(token: string, change: CloudProfileChange) {
    const reply = z.object({ ...success, user: cloudAccount.shape.user });
    return this.post('/api/profile/update', { body: change, token, timeoutMs: 8000, reply });
  }

  scheduleSupport(request: { email: string; phone: string; subject: string }) {
    return this.post('/support/schedule', { body: request, timeoutMs: 10_000, reply: z.object(success) });
  }

  updateSlug(token: string, restaurantName: string) {
    const reply = z.object({ ...success, slug: cloudAccount.shape.slug });
    return this.post('/sync/update-slug', { body: { restaurantName }, token, timeoutMs: 15_000, reply });
  }

  post<Reply>(path: string, call: Call<Reply>): Promise<CentralAnswer<Reply>> {
    return this.call('POST', path, call);
  }

  async call<Reply>(
    method: 'GET' | 'POST' | 'PUT' | 'DELETE',
    path: string,
    { body, token, timeoutMs, reply }: Call<Reply>,
  ): Promise<CentralAnswer<Reply>> {
    let response: Response | undefined;
    let answer: unknown;
    const silence = new AbortController();
    const timer = setTimeout(() => silence.abort(new DOMException('', 'TimeoutError')), timeoutMs * this.patience);
    try {
      response = await this.fetch(`${this.baseUrl}${path}`, {
        method,
        headers: {
          ...(body && { 'Content-Type': 'application/json' }),
          ...(token && { Authorization: `Bearer ${token}` }),
        },
        body: body && JSON.stringify(body),
        signal: silence.signal,
      });
      this.clock.set(response.headers.get('date'));
      const parts: Uint8Array[] = [];
      for await (const part of response.body ?? []) {
        timer.refresh();
        parts.push(part);
      }
      answer = readJson(new TextDecoder().decode(Buffer.concat(parts)));
    } catch (error) {
      const status = error instanceof SyntaxError ? response?.status : undefined;
      return { kind: 'unanswered', status, error: describeFailure(error) };
    } finally {
      clearTimeout(timer);
    }

    const error = errorText.safeParse(answer).data?.error;
    if (response.ok) {
      const accepted = reply.safeParse(answer);
      return accepted.success ? { kind: 'accepted', reply: accepted.data } : { kind: 'declined', error, answer };
    }
    const { status } = response;
    return status >= 400 && status < 500
      ? { kind: 'refused', status, error, answer, wrongCredentials: !error || WRONG_CREDENTIALS.test(error) }
      : { kind: 'unanswered', status, answer, error: error ?? `Erro do servidor (${status})` };
  }
}

/** For what the server is only told: any good status means that it heard, whatever it says besides. */
export const hasHeard = (answer: CentralAnswer<unknown>): boolean =>
  answer.kind === 'unanswered' ? answer.status !== undefined && answer.status < 300 : answer.kind !== 'refused';

interface CentralServerOptions {
  baseUrl: string;
  fetch?: typeof globalThis.fetch;
  patience?: number;
}

/** The server has no codes: these are the words by which it says that the credentials themselves are wrong. */
const WRONG_CREDENTIALS = /Senha|E-mail|autenticação/;

/**
 * For what a person has asked: what the server has against it is theirs to read. `failed` is said of an error without a
 * reason, where the status alone won't do.
 */
export function acceptedBy<Reply>(answer: CentralAnswer<Reply>, declined: string, failed?: string): Reply {
  if (answer.kind === 'accepted') return answer.reply;
  const { status = 0 } = answer.kind === 'declined' ? {} : answer;
  const hasReason = isRecord(answer.answer) && answer.answer.error;
  if (failed && status >= 400 && !hasReason) throw new Refusal(`${failed}: ${statusText(status)}`);
  throw new Refusal(answer.error ?? declined);
}

const errorText = z.object({ error: z.string().min(1).optional().catch(undefined) });

function describeFailure(error: unknown): string {
  if (error instanceof SyntaxError) return 'O servidor central respondeu algo ilegível';
  if (error instanceof Error && error.name === 'TimeoutError') return 'O servidor central demorou demais a responder';
  // fetch says only "fetch failed"; the cause tells whether the name, the connection or the certificate did.
  const cause = error instanceof Error && error.cause ? error.cause : error;
  loggerService.warn('CentralServer', `Sem conexão: ${messageOf(cause)}`);
  return 'Sem conexão com o servidor central. Verifique a internet e tente de novo.';
}

export const centralServer = new CentralServer({ baseUrl: APP_CONFIG.LICENSE_SERVER_URL });
