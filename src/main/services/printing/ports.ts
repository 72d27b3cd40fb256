import { loggerService } from '@main/services/logger.service';
import type { PrinterPort } from '@shared/channels/printer';
import { isSerialPath } from '@shared/utils/serial-path';

import type { OpenLink } from './printer';
import { listSerialPorts, openSerialPort } from './serial-port';
import { WindowsSpooler } from './windows-spooler';

const spooler = new WindowsSpooler();

export const openPrinterLink: OpenLink = (address) =>
  isSerialPath(address.portPath) ? openSerialPort(address) : spooler.open(address.portPath);

/** Wherever a printer may be. A kind of port that can't be listed doesn't hide the other. */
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
