/** The server for phones and browsers on the restaurant's network. It doesn't listen yet. */
class WaiterService {
  start(): Promise<void> {
    return Promise.resolve();
  }

  stop(): Promise<void> {
    return Promise.resolve();
  }

  isRunning(): boolean {
    return false;
  }

  getPort(): number {
    return 3003;
  }
}

export const waiterService = new WaiterService();
