import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';

import { aiRoutes } from './ai';

export interface CentralAccount {
  userId: string;
  name: string;
  email: string;
  password: string;
  token: string;
  slug: string;
  /** The web menu as it was last uploaded; a registration gets it back. */
  menu?: { digitalMenuConfig: object; digitalMenuCategories?: object[] };
}

export interface RecordedRequest {
  path: string;
  headers: IncomingMessage['headers'];
  body: Record<string, unknown>;
}

interface Answer {
  status: number;
  /** Text is sent as it is, anything else as JSON. */
  body: unknown;
}

/**
 * `fail`: an error page, and nothing was done. `hang`: it did what was asked, but the answer never comes.
 * `twice`: the answer arrives a second time on the same connection. `rubbish`: a good status without an answer in it.
 * `slow`: the answer begins only after so many milliseconds; `trickle`: it comes in pieces with as long a pause between.
 */
export type Behaviour = 'ok' | 'fail' | 'hang' | 'twice' | 'rubbish' | { slow: number } | { trickle: number } | Answer;

type Route = (body: Record<string, unknown>, account: CentralAccount | undefined) => Answer;

const accept = (reply: object = {}): Answer => ({ status: 200, body: { success: true, ...reply } });
const refuse = (status: number, error: string): Answer => ({ status, body: { error } });

/** A small central server on this computer, for tests and for trying the hub by hand. */
export async function startCentralServer({
  port = 0,
  accounts: known = [],
}: { port?: number; accounts?: Partial<CentralAccount>[] } = {}) {
  const accounts: CentralAccount[] = [];
  const requests: RecordedRequest[] = [];
  const behaviours = new Map<string, Behaviour>();

  function openAccount(given: Partial<CentralAccount>): CentralAccount {
    const number = accounts.length + 1;
    const account = {
      userId: `conta-${number}`,
      name: 'Dona da Casa',
      email: `conta${number}@exemplo.com`,
      password: 'segredo',
      token: `cloud-token-${number}`,
      slug: `restaurante-${number}`,
      ...given,
    };
    accounts.push(account);
    return account;
  }
  known.forEach(openAccount);

  const findByEmail = (email: unknown) =>
    accounts.find((account) => account.email.toLowerCase() === String(email).toLowerCase());

  const routes: Record<string, Route> = {
    ...aiRoutes,
    '/auth/register-or-verify': ({ email, password, name, isRegister }) => {
      let account = findByEmail(email);
      if (account && isRegister === true) return refuse(409, 'E-mail já cadastrado');
      if (!account && isRegister !== true) return refuse(401, 'E-mail não cadastrado');
      account ??= openAccount({
        email: String(email),
        password: String(password),
        ...(name ? { name: String(name) } : {}),
      });
      if (account.password !== password) return refuse(401, 'Senha incorreta no servidor');
      const { userId, token, slug, name: holder, email: address } = account;
      const user = { id: userId, name: holder, email: address };
      const menu = isRegister === undefined ? undefined : account.menu;
      return accept({ token, slug, userId, name: holder, email: address, user, ...menu });
    },
    '/api/profile/update': ({ name, email, oldPassword, newPassword }, account) => {
      if (!account) return refuse(401, 'Sessão expirada');
      if (email && (findByEmail(email) ?? account) !== account) return refuse(400, 'E-mail já está em uso');
      if (newPassword && account.password !== oldPassword) return refuse(401, 'Senha atual incorreta');
      if (name) account.name = String(name);
      if (email) account.email = String(email);
      if (newPassword) account.password = String(newPassword);
      return accept({ user: { name: account.name, email: account.email } });
    },
    '/support/schedule': ({ phone }) => (phone ? accept() : refuse(400, 'Informe um telefone')),
    '/sync/update-slug': ({ restaurantName }, account) => {
      if (!account) return refuse(401, 'Sessão expirada');
      account.slug = slugify(String(restaurantName));
      return accept({ slug: account.slug });
    },
    '/api/errors/report': () => accept({ reportId: `relato-${requests.length}` }),
  };

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const path = request.url ?? '/';
    const body = readJson(await text(request));
    requests.push({ path, headers: request.headers, body });

    const behaviour = behaviours.get(path) ?? behaviours.get('*') ?? 'ok';
    if (typeof behaviour === 'object' && 'status' in behaviour) return send(response, behaviour);
    if (behaviour === 'fail') return send(response, { status: 502, body: '<h1>Bad Gateway</h1>' });
    if (behaviour === 'rubbish') return send(response, { status: 200, body: '{"success": tr' });

    const token = request.headers.authorization?.replace('Bearer ', '');
    const account = accounts.find((each) => each.token === token);
    const answer = routes[path]?.(body, account) ?? refuse(404, 'Não encontrado');
    if (behaviour === 'hang') return;
    if (typeof behaviour === 'object' && 'trickle' in behaviour) return trickle(response, answer, behaviour.trickle);
    if (typeof behaviour === 'object') await wait(behaviour.slow);
    send(response, answer);
    if (behaviour === 'twice') response.socket?.write(`HTTP/1.1 200 OK\r\n\r\n${JSON.stringify(answer.body)}`);
  }

  const server = createServer((request, response) => void serve(request, response));
  await new Promise<void>((resolve) => server.listen(port, '127.0.0.1', resolve));

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    accounts,
    requests,
    /** How a path answers from now on; `*` stands for every path without a behaviour of its own. */
    behave: (path: string, behaviour: Behaviour): void => void behaviours.set(path, behaviour),
    close: () =>
      new Promise<void>((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}

function send(response: ServerResponse, { status, body }: Answer): void {
  const isText = typeof body === 'string';
  response.writeHead(status, { 'Content-Type': isText ? 'text/html' : 'application/json' });
  response.end(isText ? body : JSON.stringify(body));
}

async function trickle(response: ServerResponse, { status, body }: Answer, pause: number): Promise<void> {
  const whole = JSON.stringify(body);
  const piece = Math.ceil(whole.length / 8);
  response.writeHead(status, { 'Content-Type': 'application/json' });
  for (let sent = 0; sent < whole.length; sent += piece) {
    response.write(whole.slice(sent, sent + piece));
    await wait(pause);
  }
  response.end();
}

function readJson(sent: string): Record<string, unknown> {
  try {
    return JSON.parse(sent) as Record<string, unknown>;
  } catch {
    return {};
  }
}

const slugify = (name: string) =>
  name
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-');
