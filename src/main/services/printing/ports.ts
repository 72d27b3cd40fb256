import { loggerService } from '@main/services/logger.service';
import type { PrinterPort } from '@shared/channels/printer';
import { isSerialPath } from '@shared/utils/serial-path';

import type { OpenLink } from './printer';
import { listSerialPorts, openSerialPort } from './serial-port';
import { WindowsSpooler } from './windows-spooler';

const spooler = new WindowsSpooler();

export const openPrinterLink: OpenLink = (address) =>
  isSerialPath(address.portPath) ? openSerialPort(address) : spooler.open(address.portPath);

/**
 * The ports and Windows printers that staff can choose from. If the serial ports can't be listed, the Windows printers
 * still are.
 */
export async function listPrinterPorts(): Promise<PrinterPort[]> {
  const serial = await listSerialPorts().catch((error: unknown) => {
    loggerService.warn('PrinterService', 'Error listing ports', { error: String(error) });
    return [];
  });
  const names = await spooler.listPrinters();
  const printers = names
    .filter((name) => !serial.some(({ path }) => path === name))
    .map((name): PrinterPort => ({ path: name, type: 'printer', description: `${name} (Spooler)` }));
  return [...serial, ...printers];
}
