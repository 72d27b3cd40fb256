/** WhatsApp isn't connected yet: everything answers as with the service switched off. */
class ZarnZapService {
  start(): Promise<void> {
    return Promise.resolve();
  }

  /** Ends when the text is on its way; fails when it can't be sent. */
  sendMessage(_phone: string, _text: string): Promise<void> {
    return Promise.reject(new Error('O WhatsApp não está conectado.'));
  }
}

export const zarnZapService = new ZarnZapService();
