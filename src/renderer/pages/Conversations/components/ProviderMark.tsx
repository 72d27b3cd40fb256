/*
 * Shows a bag icon for the provider 'ifood' and "WA" for any other value.
 */
import { ShoppingBag } from 'lucide-react';

export function ProviderMark({ provider }: { provider: string }) {
  if (provider === 'ifood') return <ShoppingBag aria-label="iFood" className="text-source-ifood size-4 shrink-0" />;
  return <span className="text-success text-xs font-bold">WA</span>;
}
