import type { HttpBindings } from '@hono/node-server';
import { failureOf } from '@main/ipc/attempt';
import { authService } from '@main/services/auth.service';
import { loggerService } from '@main/services/logger.service';
import { Refusal } from '@main/utils/errors';
import type { SessionUser } from '@shared/channels/auth';
import type { Context, ErrorHandler, MiddlewareHandler } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import { HTTPException } from 'hono/http-exception';

export interface Env {
  Bindings: HttpBindings;
  Variables: { user: SessionUser; token: string };
}

export const limitBody = (maxSize: number) =>
  bodyLimit({
    maxSize,
    // Closes the connection. It can't be used again, because the rest of the refused request was never read.
    onError: (c) =>
      c.json({ error: 'O envio é grande demais. Envie menos fotos ou itens de cada vez.' }, 413, {
        Connection: 'close',
      }),
  });

/** Refuses requests without a valid session. Deactivated users are refused at once, before their token expires. */
export const signedIn: MiddlewareHandler<Env> = async (c, next) => {
  const [, token] = /^Bearer (.+)$/.exec(c.req.header('Authorization') ?? '') ?? [];
  const check = token ? await authService.validateToken(token) : undefined;
  if (!token || !check?.valid) return c.json({ error: 'Não autorizado' }, 401);
  c.set('user', check.user);
  c.set('token', token);
  return next();
};

/**
 * Parses the request's JSON body. Its fields aren't checked against `Body` here, because the services validate them.
 */
export async function readBody<Body>(c: Context, unreadable = 'Erro interno no servidor'): Promise<Partial<Body>> {
  const text = await c.req.text();
  try {
    const body: unknown = text ? JSON.parse(text) : {};
    return typeof body === 'object' && body !== null ? body : {};
  } catch (cause) {
    throw new HTTPException(500, { message: unreadable, cause });
  }
}

export const answerFailure: ErrorHandler = (error, c) => {
  loggerService.error('ZarnComanda', `Erro na requisição ${c.req.method} ${c.req.path}`, error);
  if (error instanceof HTTPException) return c.json({ error: error.message }, error.status);
  return c.json(failureOf(error), error instanceof Refusal ? 400 : 500);
};
