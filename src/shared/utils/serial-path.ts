/** "COM3" and "/dev/ttyUSB0" are serial ports. "Comanda" is the name of a printer. */
export const isSerialPath = (path: string): boolean => /^COM\d+$/i.test(path) || path.startsWith('/dev/');
