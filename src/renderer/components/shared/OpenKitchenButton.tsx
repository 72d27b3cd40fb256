import { isDesktop } from '@renderer/lib/desktop';
import { useIpc } from '@renderer/lib/ipc';
import { Button } from '@renderer/ui';
import { ChefHat } from 'lucide-react';
import type { ReactNode } from 'react';

/** Shows the kitchen display beside this window: it hangs there all evening, and has no way back. */
export function OpenKitchenButton({ children, className }: { children: ReactNode; className?: string }) {
  const { invoke } = useIpc();

  async function openKitchen() {
    const isOpen = isDesktop() && (await invoke('kitchen:open').catch(() => false));
    // Without a window of the program's own, the browser opens a page.
    if (!isOpen) window.open('#/kitchen', 'zarnfood-kitchen');
  }

  return (
    <Button icon={ChefHat} title="Abrir Monitor de Cozinha" onClick={openKitchen} className={className}>
      {children}
    </Button>
  );
}
