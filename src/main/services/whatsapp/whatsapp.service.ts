import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import { steadyNow } from '@main/utils/clock';
import { Refusal } from '@main/utils/errors';
import type { WhatsAppStatus } from '@shared/channels/zarnzap';

import { loggerService } from '../logger.service';
import {
  type CloseReason,
  type IncomingMessage,
  NOT_CONNECTED,
  type OutgoingMessage,
  type WhatsAppClient,
} from './client';
import { openClient, type OpenClient } from './open-client';

const MODULE = 'WhatsAppService';

const FIRST_WAIT_MS = 1000;
const LONGEST_WAIT_MS = 60_000;
const STEADY_AFTER_MS = 60_000;

interface Session {
  client?: WhatsAppClient;
  openedAt?: number;
}

/** The restaurant's connection to WhatsApp. It is paired with a QR code, and reconnects by itself when it is lost. */
export class WhatsAppService {
  private readonly authPath: string;
  private readonly open: OpenClient;
  onMessage: (message: IncomingMessage) => void = () => {};
  onOpen: () => void = () => {};
  /** Called when this computer was removed from the phone's list of linked devices, but not after `logout()`. */
  onUnlinked: () => void = () => {};

  private status: WhatsAppStatus = 'DISCONNECTED';
  private qrCode: string | undefined;
  private session: Session | undefined;
  private initializingPromise: Promise<void> | undefined;
  private failures = 0;
  private nextAttempt: NodeJS.Timeout | undefined;
  private readonly waiting = new Set<() => void>();

  constructor({ authPath = join(userDataFolder, 'auth_info'), open = openClient } = {}) {
    this.authPath = authPath;
    this.open = open;
  }

  /** Begins to connect to WhatsApp. Never rejects. `getStatus` tells whether the connection is open yet. */
  initialize(): Promise<void> {
    clearTimeout(this.nextAttempt);
    if (this.session && !this.initializingPromise) return Promise.resolve();
    this.initializingPromise ??= this.connect().finally(() => (this.initializingPromise = undefined));
    return this.initializingPromise;
  }

  getStatus(): WhatsAppStatus {
    return this.status;
  }

  async getQrCodeDataUrl(): Promise<string | undefined> {
    if (!this.qrCode) return undefined;
    const { default: qrcode } = await import('qrcode');
    return qrcode.toDataURL(this.qrCode);
  }

  async send(address: string, message: OutgoingMessage): Promise<void> {
    await this.connected().send(address, message);
  }

  findAddress(phone: string): Promise<string | null> {
    return this.connected().findAddress(phone);
  }

  /** Waits until WhatsApp is connected. Resolves to false if that takes longer than `limitMs`. */
  isBackWithin(limitMs: number): Promise<boolean> {
    if (this.status === 'CONNECTED') return Promise.resolve(true);
    return new Promise((resolve) => {
      const settle = () => {
        clearTimeout(timer);
        this.waiting.delete(settle);
        resolve(this.status === 'CONNECTED');
      };
      const timer = setTimeout(settle, limitMs);
      this.waiting.add(settle);
    });
  }

  /** True if there is a connection to close, or a stored login to delete. */
  needsLogout(): boolean {
    return this.session !== undefined || existsSync(this.authPath);
  }

  async logout(): Promise<void> {
    loggerService.info(MODULE, 'Desconectando o WhatsApp...');
    clearTimeout(this.nextAttempt);
    const client = this.session?.client;
    // Forget the session before the connection closes. Otherwise, ZarnFood would tell staff that this computer was
    // unlinked on the phone.
    this.session = undefined;
    try {
      await client?.logOut();
    } catch (error) {
      loggerService.warn(MODULE, 'O aparelho não pôde ser avisado da saída', error);
    }
    client?.close();
    this.status = 'DISCONNECTED';
    this.qrCode = undefined;
    this.clearAuth();
  }

  private clearAuth(): void {
    try {
      rmSync(this.authPath, { recursive: true, force: true, maxRetries: 5 });
    } catch (error) {
      loggerService.error(MODULE, 'O login antigo não pôde ser apagado', error);
    }
  }

  private connected(): WhatsAppClient {
    const client = this.session?.client;
    if (client && this.status === 'CONNECTED') return client;
    throw new Refusal('Serviço WhatsApp não está conectado.', { code: NOT_CONNECTED });
  }

  private async connect(): Promise<void> {
    loggerService.info(MODULE, 'Conectando ao WhatsApp...');
    this.status = 'CONNECTING';
    const session: Session = {};
    this.session = session;
    const ifCurrent =
      <Args extends unknown[]>(react: (...args: Args) => void) =>
      (...args: Args) => {
        if (this.session === session) react(...args);
      };
    try {
      const client = await this.open(this.authPath, {
        onCode: ifCurrent((code) => this.showCode(code)),
        onOpen: ifCurrent(() => this.becomeConnected(session)),
        onClose: ifCurrent((reason) => this.afterClose(session, reason)),
        onMessage: (message) => this.onMessage(message),
      });
      session.client = client;
      if (this.session !== session) client.close();
      else if (session.openedAt) this.tellWaiting();
    } catch (error) {
      loggerService.warn(MODULE, 'A conexão com o WhatsApp não pôde ser iniciada', error);
      if (this.session === session) this.afterClose(session, 'lost');
    }
  }

  private showCode(code: string): void {
    loggerService.info(MODULE, 'Novo QR Code gerado.');
    this.qrCode = code;
    this.status = 'QR_READY';
  }

  private becomeConnected(session: Session): void {
    loggerService.info(MODULE, 'WhatsApp conectado.');
    this.status = 'CONNECTED';
    this.qrCode = undefined;
    session.openedAt = steadyNow();
    if (session.client) this.tellWaiting();
  }

  private tellWaiting(): void {
    for (const settle of this.waiting) settle();
    this.onOpen();
  }

  private afterClose({ openedAt }: Session, reason: CloseReason): void {
    loggerService.info(MODULE, `Conexão fechada. Reconectar: ${reason === 'lost'}`);
    this.session = undefined;
    this.status = 'DISCONNECTED';
    if (reason === 'logged-out') {
      this.clearAuth();
      this.onUnlinked();
    }
    // Only a lost connection is opened again. Otherwise a new QR code is needed, and it is made when staff open the
    // pairing screen.
    if (reason !== 'lost') return;
    if (openedAt && steadyNow() - openedAt > STEADY_AFTER_MS) this.failures = 0;
    const wait = this.failures === 0 ? 0 : Math.min(FIRST_WAIT_MS * 2 ** (this.failures - 1), LONGEST_WAIT_MS);
    this.failures++;
    this.nextAttempt = setTimeout(() => void this.initialize(), wait);
  }
}

export const whatsappService = new WhatsAppService();
