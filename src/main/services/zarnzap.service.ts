import { readSetting, writeSetting } from '@main/db/settings';
import { announce, onAnnounce } from '@main/events';
import { isRefusal, messageOf } from '@main/utils/errors';
import type { Events } from '@shared/channels';
import type { WhatsAppStatus } from '@shared/channels/zarnzap';

import { changeSetting } from './configuration.service';
import { loggerService } from './logger.service';
import { noteReachable } from './outages';
import { connectOutlet } from './outlets';
import { restaurantService } from './restaurant.service';
import { endDelivered, resume, watchIdleChats } from './whatsapp/attendance';
import { NOT_CONNECTED } from './whatsapp/client';
import { handleIncomingMessage } from './whatsapp/incoming';
import { messageIdOf, sendText, sendTextUnlessJustSent } from './whatsapp/sending';
import { whatsappService } from './whatsapp/whatsapp.service';
import { leaveToStaff } from './whatsapp/who-answers';

/**
 * The functions behind the WhatsApp settings, such as connecting and disconnecting. `whatsappService` holds the
 * connection itself.
 */
class ZarnZapService {
  private running = false;

  /**
   * Starts connecting to WhatsApp, but doesn't wait for the connection. Call `getSessionStatus` to see its current
   * state.
   */
  start(): void {
    if (this.running) return;
    this.running = true;
    writeSetting('zarnzap_active', true);
    watchIdleChats();
    void whatsappService.initialize();
  }

  /** Disconnects WhatsApp and ends the pairing with the phone. */
  async stop(): Promise<void> {
    if (whatsappService.needsLogout()) await whatsappService.logout();
    this.running = false;
    writeSetting('zarnzap_active', false);
    noteUnlinked(null);
  }

  isRunning(): boolean {
    return this.running;
  }

  saveToken(token: string): void {
    writeSetting('zarnzap_token', String(token));
  }

  connect(): Promise<void> {
    return whatsappService.initialize();
  }

  /**
   * Returns the state of the connection. If WhatsApp is disconnected, this also tries to connect at once, because staff
   * are looking at the screen.
   */
  getSessionStatus(): WhatsAppStatus {
    const status = whatsappService.getStatus();
    if (status === 'DISCONNECTED') void whatsappService.initialize();
    return status;
  }

  getUnlinkedAt(): string | null {
    return readSetting('whatsapp_unlinked_at');
  }

  test(): { success: boolean; status: WhatsAppStatus } {
    const status = whatsappService.getStatus();
    loggerService.info('ZarnZap', `Teste de conexão: ${status}`);
    return { success: status === 'CONNECTED', status };
  }

  async getQrCode(): Promise<{ qrcode?: string }> {
    return { qrcode: await whatsappService.getQrCodeDataUrl() };
  }

  /** Resolves when WhatsApp's server has accepted the text. After a double click, the text is only sent once. */
  async sendMessage(phone: string, text: string): Promise<void> {
    await sendTextUnlessJustSent(phone, text);
  }
}

export const zarnZapService = new ZarnZapService();

function noteUnlinked(at: string | null): void {
  if (readSetting('whatsapp_unlinked_at') !== at) changeSetting('whatsapp_unlinked_at', at);
}

whatsappService.onUnlinked = () => noteUnlinked(new Date().toISOString());
whatsappService.onOpen = () => {
  noteUnlinked(null);
  resume();
  noteReachable('whatsapp', true);
  announce('zarnzap:connected', undefined);
};
onAnnounce((event, payload) => {
  if (event === 'restaurant:updated' && !restaurantService.get()?.aiEnabled) leaveToStaff();
  if (event !== 'order:statusChanged') return;
  const { orderId, status } = payload as Events['order:statusChanged'];
  if (status === 'delivered') endDelivered(orderId);
});
whatsappService.onMessage = (message) => {
  try {
    handleIncomingMessage(message);
  } catch (error) {
    loggerService.error('ZarnZap', `Erro ao receber mensagem: ${messageOf(error)}`, error);
  }
};
connectOutlet('whatsapp', {
  async sendText(phone, text, key) {
    try {
      await sendText(phone, text, messageIdOf(key));
    } catch (error) {
      if (isRefusal(error, NOT_CONNECTED)) noteReachable('whatsapp', false);
      throw error;
    }
  },
});
