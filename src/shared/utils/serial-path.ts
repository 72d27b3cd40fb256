/** True for a serial port, such as "COM3" or "/dev/ttyUSB0". False for a printer's name, such as "Comanda". */
export const isSerialPath = (path: string): boolean => /^COM\d+$/i.test(path) || path.startsWith('/dev/');
