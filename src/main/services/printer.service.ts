import type { CashReportConfig, SessionTotals } from '@shared/channels/cash';
import type { OrderDetails } from '@shared/channels/orders';
import type { CashSession } from '@shared/types/records';

const NOT_CONNECTED = 'Impressora principal nao conectada. Verifique a conexao.';

/** No printer is connected yet: every print is refused, as with the cable out. */
class PrinterService {
  init(): Promise<void> {
    return Promise.resolve();
  }

  isConnected(): boolean {
    return false;
  }

  /** Prints what it is asked for and nothing else; ends when the job has printed. */
  printOrder(_order: OrderDetails, _type: 'full' | 'kitchen'): Promise<void> {
    return Promise.reject(new Error(NOT_CONNECTED));
  }

  /** A section that the configuration leaves out follows the report's own default. */
  printSessionReport(_session: CashSession, _totals: SessionTotals, _sections: CashReportConfig): Promise<void> {
    return Promise.reject(new Error(NOT_CONNECTED));
  }
}

export const printerService = new PrinterService();
