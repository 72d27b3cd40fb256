import { APP_CONFIG } from '@main/config/app.config';

import type { ClientListener, WhatsAppClient } from './client';

export type OpenClient = (loginFolder: string, listener: ClientListener) => Promise<WhatsAppClient>;

/** Connects to WhatsApp. The client is imported only now, because loading its library takes a third of a second. */
export const openClient: OpenClient = async (loginFolder, listener) => {
  if (APP_CONFIG.WHATSAPP_URL) {
    const { openGateway } = await import('./gateway-client');
    return openGateway(APP_CONFIG.WHATSAPP_URL, listener);
  }
  const { openBaileys } = await import('./baileys-client');
  return openBaileys(loginFolder, listener);
};
