import type { DesktopBridge } from '@shared/channels';

declare global {
  interface Window {
    /** Placed by the shell in its own windows. A browser on the network has none. */
    desktop?: DesktopBridge;
  }
}

/** Whether this page runs in a window of the program, rather than in a browser on the restaurant's network. */
export const isDesktop = (): boolean => Boolean(window.desktop);
