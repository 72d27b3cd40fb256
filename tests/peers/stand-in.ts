import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';

export interface RecordedRequest {
  method: string;
  /** With its query. */
  path: string;
  headers: IncomingHttpHeaders;
  body: Record<string, unknown>;
  /** The body as it came. */
  text: string;
}

export interface Answer {
  status: number;
  /** Text is sent as a page, bytes as a PNG, anything else as JSON: a bigint as a number with all its digits. */
  body?: unknown;
}

/**
 * `fail`: an error page, and nothing was done. `hang`: it did what was asked, but the answer never comes.
 * `twice`: the answer arrives a second time on the same connection. `rubbish`: a good status without an answer in it.
 * `slow`: the answer begins only after so many milliseconds; `trickle`: it comes in pieces with as long a pause between.
 */
export type Behaviour = 'ok' | 'fail' | 'hang' | 'twice' | 'rubbish' | { slow: number } | { trickle: number } | Answer;

/** A real server on this computer that answers as an outside one does, until it is told to misbehave. */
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
     * How a path answers from now on, or so many times. A `*` stands for any part of a path: the longest that fits
     * counts.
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

/** The parts of the path that the route names in braces come after the request. */
export type Route = (request: RecordedRequest, ...parts: string[]) => Answer | Promise<Answer>;

/** Answers by routes such as `GET /orders/{id}`: the first that fits. */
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
