import { writeSetting } from '@main/db/settings';
import { Refusal } from '@main/utils/errors';

import { connectOutlet } from './outlets';

/** WhatsApp isn't connected yet: everything answers as with the service switched off. */
class ZarnZapService {
  start(): Promise<void> {
    return Promise.resolve();
  }

  saveToken(token: string): void {
    writeSetting('zarnzap_token', String(token));
  }

  /** Ends when the text is on its way; fails when it can't be sent. */
  sendMessage(_phone: string, _text: string): Promise<void> {
    return Promise.reject(new Refusal('O WhatsApp não está conectado.'));
  }
}

export const zarnZapService = new ZarnZapService();

connectOutlet('whatsapp', { sendText: (phone, text) => zarnZapService.sendMessage(phone, text) });
