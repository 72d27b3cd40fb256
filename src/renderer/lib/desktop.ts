import type { DesktopBridge } from '@shared/channels';

declare global {
  interface Window {
    /** Connects the page to the back end in the program's own windows. Undefined in a browser on the network. */
    desktop?: DesktopBridge;
  }
}

/** True in a window of the program itself, false in a browser on the restaurant's network. */
export const isDesktop = (): boolean => Boolean(window.desktop);
