/** An open window of the program. */
export interface ShellWindow {
  focus(): Promise<void>;
  close(): Promise<void>;
}

let mainWindow: ShellWindow | undefined;
let kitchenWindow: ShellWindow | undefined;

export const getMainWindow = (): ShellWindow | undefined => mainWindow;
export const getKitchenWindow = (): ShellWindow | undefined => kitchenWindow;

/** Opens the kitchen display in a window of its own, or brings it to the front. */
export async function createKitchenWindow(): Promise<void> {
  throw new Error('Não há navegador neste computador para abrir a janela');
}

export async function closeWindows(): Promise<void> {
  await Promise.all([mainWindow?.close(), kitchenWindow?.close()]);
}
