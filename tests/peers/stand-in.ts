import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';

export interface RecordedRequest {
  method: string;
  /** Includes the query. */
  path: string;
  headers: IncomingHttpHeaders;
  body: Record<string, unknown>;
  /** The body before it was parsed. */
  text: string;
}

export interface Answer {
  status: number;
  /**
   * A string is sent as HTML, bytes as a PNG, anything else as JSON. In JSON, a bigint is a number with all its digits.
   */
  body?: unknown;
}

/**
 * How a stand-in responds to a request:
 * - `fail`: with an error page, and without doing anything
 * - `hang`: it does what was asked, but never responds
 * - `twice`: it sends the response a second time on the same connection
 * - `rubbish`: with status 200 and a body that can't be parsed
 * - `slow`: after this many milliseconds
 * - `trickle`: in pieces, with a pause of this many milliseconds between them
 */
export type Behaviour = 'ok' | 'fail' | 'hang' | 'twice' | 'rubbish' | { slow: number } | { trickle: number } | Answer;

/**
 * Starts a real HTTP server on this computer that stands in for an outside one, such as iFood's. `behave()` makes it
 * fail.
 */
export async function startStandIn(answerTo: (request: RecordedRequest) => Answer | Promise<Answer>, port = 0) {
  const requests: RecordedRequest[] = [];
  const behaviours = new Map<string, { behaviour: Behaviour; times: number }>();

  function takeBehaviour(path: string): Behaviour {
    const [pattern] = [...behaviours.keys()].filter((each) => matches(each, path)).toSorted(byLength);
    const told = pattern === undefined ? undefined : behaviours.get(pattern)!;
    if (told && --told.times === 0) behaviours.delete(pattern!);
    return told?.behaviour ?? 'ok';
  }

  async function serve(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method = 'GET', url: path = '/', headers } = incoming;
    const sent = await text(incoming);
    const request = { method, path, headers, body: readJson(sent), text: sent };
    requests.push(request);

    const behaviour = takeBehaviour(pathOf(request));
    if (typeof behaviour === 'object' && 'status' in behaviour) return send(response, behaviour);
    if (behaviour === 'fail') return send(response, { status: 502, body: '<h1>Bad Gateway</h1>' });
    if (behaviour === 'rubbish') return send(response, { status: 200, body: '{"success": tr' });

    const answer = await answerTo(request);
    if (behaviour === 'hang') return;
    if (typeof behaviour === 'object' && 'trickle' in behaviour) return trickle(response, answer, behaviour.trickle);
    if (typeof behaviour === 'object') await wait(behaviour.slow);
    send(response, answer);
    if (behaviour === 'twice') response.socket?.write(`HTTP/1.1 200 OK\r\n\r\n${toJson(answer.body)}`);
  }

  const server = createServer((request, response) => void serve(request, response));
  await new Promise<void>((resolve) => server.listen(port, '127.0.0.1', resolve));

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    /**
     * Sets how requests to a path are answered: from now on, or only the next `times`. `*` matches any part of a path.
     * If several patterns match, the longest one counts.
     */
    behave: (path: string, behaviour: Behaviour, times = Infinity): void =>
      void behaviours.set(path, { behaviour, times }),
    close: () =>
      new Promise<void>((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}

/** Answers a request. The values of the route's placeholders, such as `{id}`, follow as further arguments. */
export type Route = (request: RecordedRequest, ...parts: string[]) => Answer | Promise<Answer>;

/** Answers each request with the first matching route, such as `GET /orders/{id}`. */
export function answerByRoute(routes: Record<string, Route>): (request: RecordedRequest) => Answer | Promise<Answer> {
  const compiled = Object.entries(routes).map(([route, answer]) => ({
    pattern: new RegExp(`^${route.replace(/[.+?]/g, '\\$&').replaceAll(/{\w+}/g, '([^/]+)')}$`),
    answer,
  }));
  return (request) => {
    const asked = `${request.method} ${pathOf(request)}`;
    const found = compiled.find(({ pattern }) => pattern.test(asked));
    if (!found) return { status: 404, body: { message: `${asked}: não existe` } };
    return found.answer(request, ...found.pattern.exec(asked)!.slice(1).map(decodeURIComponent));
  };
}

const pathOf = ({ path }: Pick<RecordedRequest, 'path'>): string => path.replace(/\?.*/, '');

const byLength = (a: string, b: string): number => b.length - a.length;

function matches(pattern: string, path: string): boolean {
  const parts = pattern.split('*').map((part) => part.replace(/[.+?^${}()|[\]\\]/g, '\\$&'));
  return new RegExp(`^${parts.join('.*')}$`).test(path);
}

function send(response: ServerResponse, { status, body }: Answer): void {
  if (body === undefined) return void response.writeHead(status).end();
  const isBytes = Buffer.isBuffer(body);
  const type = isBytes ? 'image/png' : typeof body === 'string' ? 'text/html; charset=utf-8' : 'application/json';
  response.writeHead(status, { 'Content-Type': type });
  response.end(isBytes || typeof body === 'string' ? body : toJson(body));
}

async function trickle(response: ServerResponse, { status, body }: Answer, pause: number): Promise<void> {
  const whole = toJson(body);
  const piece = Math.ceil(whole.length / 8);
  response.writeHead(status, { 'Content-Type': 'application/json' });
  for (let sent = 0; sent < whole.length; sent += piece) {
    response.write(whole.slice(sent, sent + piece));
    await wait(pause);
  }
  response.end();
}

const toJson = (body: unknown): string =>
  JSON.stringify(body ?? null, (_name, value: unknown) =>
    typeof value === 'bigint' ? `digits:${value}` : value,
  ).replaceAll(/"digits:(\d+)"/g, '$1');

function readJson(sent: string): Record<string, unknown> {
  try {
    return JSON.parse(sent) as Record<string, unknown>;
  } catch {
    return {};
  }
}
