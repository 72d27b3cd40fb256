import { cn } from '@renderer/lib/cn';
import type { MarketplaceState } from '@renderer/stores/marketplace';
import { Button, toast } from '@renderer/ui';

import type { Marketplace } from './marketplaces';

interface StoreStatusProps {
  marketplace: Marketplace;
  store: Pick<MarketplaceState, 'merchantStatus' | 'setMerchantStatus'>;
  readError: () => string | null;
  disabled?: boolean;
}

/** Shows whether the restaurant's store at a marketplace is open, with buttons to open and close it. */
export function StoreStatus({ marketplace, store, readError, disabled }: StoreStatusProps) {
  const isOpen = store.merchantStatus === 'open';

  async function change(operation: 'open' | 'close') {
    const id = `store ${marketplace.at}`;
    if (!(await store.setMerchantStatus(operation))) {
      toast.error(readError() ?? 'Falha ao alterar status da loja', { id });
      return;
    }
    toast.success(`Loja ${operation === 'open' ? 'aberta' : 'fechada'} ${marketplace.at}!`, { id });
  }

  return (
    <section
      className={cn(
        'tinted flex flex-wrap items-center gap-x-4 gap-y-3 rounded-lg border p-4',
        isOpen ? 'tint-success' : 'tint-danger',
      )}
    >
      <div className="min-w-0 flex-1 basis-48">
        <h3 className="text-sm font-semibold">Status da Loja {marketplace.at}</h3>
        <p className="text-lg font-bold">{isOpen ? 'Disponível para receber pedidos' : 'Loja FECHADA / Fora do ar'}</p>
      </div>
      <div className="flex flex-1 gap-2 *:flex-1 *:px-3">
        <Button
          variant={isOpen ? 'success' : 'secondary'}
          disabled={disabled || isOpen}
          onClick={() => change('open')}
          className={cn(isOpen && 'disabled:opacity-100')}
        >
          ABRIR LOJA
        </Button>
        <Button
          variant={isOpen ? 'secondary' : 'danger'}
          disabled={disabled || !isOpen}
          onClick={() => change('close')}
          className={cn(!isOpen && 'disabled:opacity-100')}
        >
          FECHAR LOJA
        </Button>
      </div>
    </section>
  );
}
