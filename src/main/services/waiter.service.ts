import { once } from 'node:events';
import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';

import { APP_CONFIG } from '@main/config/app.config';
import { isPackaged } from '@main/config/paths';
import { readSetting, writeSetting } from '@main/db/settings';
import { onAnnounce } from '@main/events';
import { Turns } from '@main/utils/turns';
import type { EventName, Events } from '@shared/channels';
import type { ComandaChannels } from '@shared/channels/comanda';
import type { NetworkChannels } from '@shared/channels/network';
import type { SystemChannels } from '@shared/channels/system';
import type { TableCallRequest } from '@shared/channels/tables';
import { ORDER_STATUSES } from '@shared/types/values';
import { isRecord } from '@shared/utils/json';

import { loggerService } from './logger.service';
import { networkService } from './network.service';
import { EventStream } from './waiter/event-stream';
import { createServer } from './waiter/server';
import { type TableCall, TableCalls } from './waiter/table-calls';

const EVERY_ADDRESS = '0.0.0.0';
/** What is being answered when the server stops gets this long. */
const FAREWELL_MS = 1000;

/** The one door from the restaurant's network into the hub: the waiters' phones, the remote counter and the kitchen. */
export class WaiterService {
  private server: Server | undefined;
  /** A server that is closed before it listens would never say that it does. */
  private readonly changes = new Turns();
  private readonly events = new EventStream();
  private readonly calls = new TableCalls();

  constructor() {
    onAnnounce((event, payload) => {
      if (isForTheNetwork(event, payload)) this.broadcastEvent(event, payload);
      if (event === 'tables:paid') this.endCalls(payload as Events['tables:paid']);
    });
  }

  /** Whatever the guests had called for is done. */
  private endCalls({ tableNumber }: Events['tables:paid']): void {
    for (const call of this.calls.list()) {
      if (Number(call.tableNumber) !== tableNumber) continue;
      this.calls.acknowledge(call.id);
      this.broadcastEvent('table:call_acknowledged', { id: call.id });
    }
  }

  start(): Promise<void> {
    return this.changes.take(() => this.listen());
  }

  stop(): Promise<void> {
    return this.changes.take(() => this.close());
  }

  /** Somebody wants it to run, and not only the program. */
  async switchOn(): Promise<void> {
    if (this.isRunning()) return;
    await this.start();
    writeSetting('comanda_active', true);
  }

  async switchOff(): Promise<void> {
    if (!this.isRunning()) return;
    await this.stop();
    writeSetting('comanda_active', false);
  }

  /** Where the restaurant's other devices find it. */
  getStatus(): ReturnType<NetworkChannels['network:getStatus']> {
    const port = this.getPort();
    const urls = networkService.getServerUrls(port);
    return { ip: networkService.getLocalIp(), port, running: this.isRunning(), urls, cert: null };
  }

  getConfig(): ReturnType<ComandaChannels['comanda:getConfig']> {
    const { ip, port, running, urls } = this.getStatus();
    return { active: running || readSetting('comanda_active'), port, ip, url: urls.comanda, caPath: '' };
  }

  getNetworkInfo(): ReturnType<SystemChannels['system:getNetworkInfo']> {
    return { localIp: networkService.getFirstAddress(), port: this.getPort(), isPackaged };
  }

  isRunning(): boolean {
    return this.server?.listening ?? false;
  }

  getPort(): number {
    const address = this.server?.address() as AddressInfo | null | undefined;
    return address?.port ?? APP_CONFIG.NETWORK_PORT;
  }

  /** For the apps on the network that listen all the time; our own pages ask from time to time. */
  broadcastEvent(event: string, data: unknown): void {
    this.events.broadcast(event, data);
  }

  addTableCall(call: TableCallRequest): void {
    this.calls.add(call);
    this.broadcastEvent('table:call', call);
  }

  getTableCalls(): TableCall[] {
    return this.calls.list();
  }

  private async listen(): Promise<void> {
    if (this.server) return;
    const server = createServer({ events: this.events, calls: this.calls });
    this.server = server;
    try {
      server.listen(APP_CONFIG.NETWORK_PORT, EVERY_ADDRESS);
      await once(server, 'listening');
    } catch (error) {
      this.server = undefined;
      loggerService.error('WaiterService', 'Erro CRÍTICO ao iniciar servidor', error);
      throw error;
    }
    loggerService.info('WaiterService', `Servidor HTTP pronto na porta ${this.getPort()} em ${EVERY_ADDRESS}`);
  }

  private async close(): Promise<void> {
    const { server } = this;
    if (!server) return;
    this.events.close();
    const closed = once(server, 'close');
    server.close();
    const farewell = setTimeout(() => server.closeAllConnections(), FAREWELL_MS);
    await closed;
    clearTimeout(farewell);
    this.server = undefined;
  }
}

/** Of an order the apps want to know how far it is; that it was paid or rewritten moves no card of theirs. */
function isForTheNetwork(event: EventName, payload: unknown): boolean {
  if (event !== 'order:statusChanged') return event === 'tables:updated' || event === 'item:cancelled';
  return isRecord(payload) && (ORDER_STATUSES as readonly unknown[]).includes(payload.status);
}

export const waiterService = new WaiterService();
