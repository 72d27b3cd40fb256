import { isDesktop } from '@renderer/lib/desktop';
import { useIpc } from '@renderer/lib/ipc';
import { Button } from '@renderer/ui';
import { ChefHat } from 'lucide-react';
import type { ReactNode } from 'react';

/** Opens the kitchen display in a window of its own, because it stays open all evening and has no link back. */
export function OpenKitchenButton({ children, className }: { children: ReactNode; className?: string }) {
  const { invoke } = useIpc();

  async function openKitchen() {
    const isOpen = isDesktop() && (await invoke('kitchen:open').catch(() => false));
    // In a browser on the network, or if the program couldn't open a window, the display opens in a new tab.
    if (!isOpen) window.open('#/kitchen', 'zarnfood-kitchen');
  }

  return (
    <Button icon={ChefHat} title="Abrir Monitor de Cozinha" onClick={openKitchen} className={className}>
      {children}
    </Button>
  );
}
