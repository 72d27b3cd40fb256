class PrinterService {
  init(): Promise<void> {
    return Promise.resolve();
  }
}

export const printerService = new PrinterService();
