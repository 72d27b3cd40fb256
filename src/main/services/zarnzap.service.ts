/** WhatsApp isn't connected yet: everything answers as with the service switched off. */
class ZarnZapService {
  start(): Promise<void> {
    return Promise.resolve();
  }
}

export const zarnZapService = new ZarnZapService();
