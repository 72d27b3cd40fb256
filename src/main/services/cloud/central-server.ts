import { APP_CONFIG } from '@main/config/app.config';
import { PartnerClock } from '@main/utils/clock';
import { messageOf, Refusal, statusText } from '@main/utils/errors';
import { cloudAccount } from '@shared/schemas/cloud-account';
import { isRecord, readJson } from '@shared/utils/json';
import { z } from 'zod';

import { loggerService } from '../logger.service';

export type CentralAnswer<Reply> =
  | { kind: 'accepted'; reply: Reply }
  /** The HTTP status is good, but the response doesn't confirm the request. For example, it says `success: false`. */
  | { kind: 'unconfirmed'; error?: string; answer?: unknown }
  /** The HTTP status is between 400 and 499, and the response is JSON. */
  | { kind: 'refused'; status: number; error?: string; answer?: unknown; wrongCredentials: boolean }
  /**
   * There was no connection, a timeout, an error 500 or above, or a response that isn't JSON, such as a proxy's page.
   */
  | { kind: 'unanswered'; error: string; status?: number; answer?: unknown };

interface Call<Reply> {
  body?: object;
  /** The cloud account's token, for requests on behalf of the account. */
  token?: string;
  /**
   * The request fails if no new data arrives for this long. The whole response may take longer, such as a menu on a
   * slow connection.
   */
  timeoutMs: number;
  /** The schema that a response must match to count as successful. */
  reply: z.ZodType<Reply>;
}

const success = { success: z.literal(true) };
const signInReply = cloudAccount.extend({
  ...success,
  // Required, so that a mere `{ success: true }` doesn't sign anybody in.
  token: z.string().min(1),
  // Parsed only when a menu is restored from the cloud.
  digitalMenuConfig: z.unknown().optional(),
  digitalMenuCategories: z.unknown().optional(),
});
export type SignInReply = z.infer<typeof signInReply>;

export interface CloudCredentials {
  email: string;
  password: string;
  /** True creates an account. False signs in and downloads the menu. Leave it out to sign in without the menu. */
  isRegister?: boolean;
}

export interface CloudProfileChange {
  name?: string;
  email?: string;
  oldPassword?: string;
  newPassword?: string;
}

/**
 * The client for the central server, which all restaurants use. Its methods never throw: an error is part of the
 * result.
 */
export class CentralServer {
  /**
   * The server's clock, read from its responses. Compare dates from the server with this clock, because this computer's
   * clock may be wrong.
   */
  readonly clock = new PartnerClock();
  private readonly baseUrl: string;
  private readonly fetch: typeof globalThis.fetch;
  private readonly patience: number;

  /** All timeouts are multiplied by `patience`. Tests shorten them with a number below 1. */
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
      return accepted.success ? { kind: 'accepted', reply: accepted.data } : { kind: 'unconfirmed', error, answer };
    }
    const { status } = response;
    return status >= 400 && status < 500
      ? { kind: 'refused', status, error, answer, wrongCredentials: !error || WRONG_CREDENTIALS.test(error) }
      : { kind: 'unanswered', status, answer, error: error ?? `Erro do servidor (${status})` };
  }
}

/** True if the HTTP status is a success, even if the response isn't valid JSON. */
export const hasSuccessStatus = (answer: CentralAnswer<unknown>): boolean =>
  answer.kind === 'unanswered' ? answer.status !== undefined && answer.status < 300 : answer.kind !== 'refused';

interface CentralServerOptions {
  baseUrl: string;
  fetch?: typeof globalThis.fetch;
  patience?: number;
}

/** The server sends no error codes. One of these words in its text means that the credentials are wrong. */
const WRONG_CREDENTIALS = /Senha|E-mail|autenticação/;

export function replyOrRefuse<Reply>(answer: CentralAnswer<Reply>, noReason: string, httpError?: string): Reply {
  if (answer.kind === 'accepted') return answer.reply;
  const { status = 0 } = answer.kind === 'unconfirmed' ? {} : answer;
  const hasReason = isRecord(answer.answer) && answer.answer.error;
  if (httpError && status >= 400 && !hasReason) throw new Refusal(`${httpError}: ${statusText(status)}`);
  throw new Refusal(answer.error ?? noReason);
}

const errorText = z.object({ error: z.string().min(1).optional().catch(undefined) });

function describeFailure(error: unknown): string {
  if (error instanceof SyntaxError) return 'A nuvem deu uma resposta inválida. Tente de novo em instantes.';
  if (error instanceof Error && error.name === 'TimeoutError')
    return 'A nuvem demorou demais a responder. Tente de novo em instantes.';
  // `fetch` says only "fetch failed". The cause says whether the host name, the connection or the certificate is the
  // problem.
  const cause = error instanceof Error && error.cause ? error.cause : error;
  loggerService.warn('CentralServer', `Sem conexão: ${messageOf(cause)}`);
  return 'Sem conexão com a nuvem. Verifique a internet e tente de novo.';
}

export const centralServer = new CentralServer({ baseUrl: APP_CONFIG.LICENSE_SERVER_URL });
