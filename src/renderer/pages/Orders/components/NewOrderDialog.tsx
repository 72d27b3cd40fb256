import { Dialog } from '@renderer/ui';
import { type LucideIcon, Motorbike, Store } from 'lucide-react';
import { useNavigate } from 'react-router';

const SALES: { label: string; type: string; icon: LucideIcon }[] = [
  { label: 'Balcão', type: 'eat_in', icon: Store },
  { label: 'Entrega', type: 'delivery', icon: Motorbike },
];

/** Asks for the kind of sale and opens the sale screen. When the sale is finished, that screen returns to this page. */
export function NewOrderDialog({ onClose }: { onClose: () => void }) {
  const navigate = useNavigate();
  return (
    <Dialog size="sm" title="Novo Pedido" onClose={onClose}>
      <div className="grid grid-cols-2 gap-3">
        {SALES.map(({ label, type, icon: Icon }) => (
          <button
            key={type}
            type="button"
            onClick={() => navigate(`/pos?origin=/orders&mode=counter&type=${type}`)}
            className="border-line-strong hover:border-brand hover:bg-brand/8 flex h-36 flex-col items-center justify-center gap-3 rounded-lg border text-lg font-bold transition-colors"
          >
            <Icon aria-hidden className="text-brand size-10" />
            {label}
          </button>
        ))}
      </div>
    </Dialog>
  );
}
