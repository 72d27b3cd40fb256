import { randomUUID } from 'node:crypto';
import type { ServerResponse } from 'node:http';

import type { HttpBindings } from '@hono/node-server';
import { loggerService } from '@main/services/logger.service';

/** How often an empty message is sent. Some routers drop a connection after about 15 seconds without data. */
const HEARTBEAT_MS = 10_000;
const HEARTBEAT = ': ping\n\n';
/** In bytes. A client with more unsent data than this is disconnected. Phones on a working network never come close. */
const MOST_WAITING = 256 * 1024;
const MOST_FROM_ONE_ADDRESS = 20;

interface Client {
  response: ServerResponse;
  address: string | undefined;
}

/**
 * Sends live events to the waiters' phone apps as server-sent events. A client that is too slow is dropped and
 * reconnects.
 */
export class EventStream {
  private readonly clients = new Map<string, Client>();
  private heartbeat: NodeJS.Timeout | undefined;

  open({ incoming, outgoing: response }: HttpBindings): void {
    const { socket, headers } = incoming;
    socket.setKeepAlive(true, 10_000);
    socket.setNoDelay(true);
    socket.setTimeout(0);

    const id = randomUUID();
    const address = socket.remoteAddress;
    this.makeRoom(address);
    response.writeHead(200, {
      'Content-Type': 'text/event-stream',
      'Cache-Control': 'no-cache, no-store, must-revalidate',
      Connection: 'keep-alive',
      'X-Accel-Buffering': 'no',
      // Any origin can be allowed here, because `onlyOurPages` has already refused the unknown ones.
      ...(headers.origin && { 'Access-Control-Allow-Origin': headers.origin }),
    });
    response.write(`retry: 3000\n${eventText('connected', { id })}`);
    this.clients.set(id, { response, address });
    this.heartbeat ??= setInterval(() => this.send(HEARTBEAT), HEARTBEAT_MS).unref();
    this.log(`Cliente conectado: ${id}`);
    response.on('error', () => {});
    response.on('close', () => {
      if (this.clients.delete(id)) this.log(`Cliente desconectado: ${id}`);
    });
  }

  broadcast(event: string, data: unknown): void {
    this.send(eventText(event, data));
  }

  close(): void {
    clearInterval(this.heartbeat);
    this.heartbeat = undefined;
    for (const [id, { response }] of this.clients) {
      this.clients.delete(id);
      response.end();
    }
  }

  private send(text: string): void {
    for (const [id, { response }] of this.clients) {
      response.write(text);
      if (response.writableLength > MOST_WAITING) this.drop(id);
    }
  }

  /** Disconnects a client whose unsent events would fill the memory, or whose address has too many connections. */
  private drop(id: string): void {
    this.clients.get(id)?.response.destroy();
    this.clients.delete(id);
    this.log(`Cliente inativo removido: ${id}`);
  }

  private makeRoom(address: string | undefined): void {
    const sameAddress = [...this.clients].filter(([, client]) => client.address === address);
    if (sameAddress.length >= MOST_FROM_ONE_ADDRESS) this.drop(sameAddress[0]![0]);
  }

  private log(what: string): void {
    loggerService.info('SSE', `${what}. Total: ${this.clients.size}`);
  }
}

const eventText = (event: string, data: unknown): string => `event: ${event}\ndata: ${JSON.stringify(data)}\n\n`;
