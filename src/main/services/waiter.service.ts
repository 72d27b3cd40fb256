import { once } from 'node:events';
import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';

import { APP_CONFIG } from '@main/config/app.config';
import { isPackaged } from '@main/config/paths';
import { readSetting, writeSetting } from '@main/db/settings';
import { onAnnounce } from '@main/events';
import { TaskQueue } from '@main/utils/task-queue';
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
/** When the server stops, unfinished requests have this many milliseconds to finish. Then they are cut off. */
const STOP_TIMEOUT_MS = 1000;

/** The HTTP server for other devices on the restaurant's network: waiters' phones, remote counters, kitchen screens. */
export class WaiterService {
  private server: Server | undefined;
  /**
   * Makes each start or stop of the server wait for the previous one. If the server closed while starting, `listen`
   * would never finish.
   */
  private readonly changes = new TaskQueue();
  private readonly events = new EventStream();
  private readonly calls = new TableCalls();

  constructor() {
    onAnnounce((event, payload) => {
      if (isForTheNetwork(event, payload)) this.broadcastEvent(event, payload);
      if (event === 'tables:paid') this.endCalls(payload as Events['tables:paid']);
    });
  }

  /** Called when a table's guests have paid. Removes their calls for a waiter, and tells the phone apps. */
  private endCalls({ tableNumber }: Events['tables:paid']): void {
    for (const call of this.calls.list()) {
      if (Number(call.tableNumber) !== tableNumber) continue;
      this.calls.acknowledge(call.id);
      this.broadcastEvent('table:call_acknowledged', { id: call.id });
    }
  }

  start(): Promise<void> {
    return this.changes.run(() => this.listen());
  }

  stop(): Promise<void> {
    return this.changes.run(() => this.close());
  }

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

  /** Sends an event to all phone apps that are connected to `/events`. */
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
    const timeout = setTimeout(() => server.closeAllConnections(), STOP_TIMEOUT_MS);
    await closed;
    clearTimeout(timeout);
    this.server = undefined;
  }
}

function isForTheNetwork(event: EventName, payload: unknown): boolean {
  if (event !== 'order:statusChanged') return event === 'tables:updated' || event === 'item:cancelled';
  // Payments are announced as status 'paid', too. Don't send them to the waiters' phones, which only know real order
  // statuses.
  return isRecord(payload) && (ORDER_STATUSES as readonly unknown[]).includes(payload.status);
}

export const waiterService = new WaiterService();
