import { Amount, AmountField, Total } from '@renderer/components/Orders/Amounts';
import { formatCurrency } from '@renderer/lib';
import { Button, EmptyState, Field, IconButton, NumberInput, SegmentedControl, TextInput, toast } from '@renderer/ui';
import { lineTotal } from '@shared/utils/order-totals';
import { ArrowLeft, Bike, ShoppingBag, ShoppingCart, Trash2, UtensilsCrossed } from 'lucide-react';

import { type CartLine, changeLine } from '../cart';
import { type Sale, totalsOf } from '../sale';
import { DeliveryCustomer } from './DeliveryCustomer';

interface CartPanelProps {
  sale: Sale;
  /** The restaurant's fee; only deliveries pay it. */
  restaurantFee: number;
  onChange: (changes: Partial<Sale>) => void;
  onFinish: () => void;
  finishing: boolean;
  /** Where there is room for one side only, leads back to the products. */
  onShowProducts: () => void;
}

const FINISH = { table: 'ENVIAR PARA MESA', pickup: 'RECEBER E FINALIZAR', delivery: 'REGISTRAR ENTREGA' };

const ORDER_TYPES = [
  { value: 'pickup', label: 'Retirada', icon: ShoppingBag },
  { value: 'delivery', label: 'Entrega', icon: Bike },
] as const;

/** The sale as it stands, and the one button that ends it. */
export function CartPanel({ sale, restaurantFee, onChange, onFinish, finishing, onShowProducts }: CartPanelProps) {
  const { orderType, lines } = sale;
  const { subtotal, deliveryFee, total } = totalsOf(sale, restaurantFee);

  function empty() {
    onChange({ lines: [] });
    toast.message('Carrinho esvaziado', { action: { label: 'Desfazer', onClick: () => onChange({ lines }) } });
  }

  return (
    <>
      <header className="space-y-2 px-4 pt-2">
        <div className="flex items-center">
          <IconButton icon={ArrowLeft} label="Voltar aos produtos" onClick={onShowProducts} className="lg:hidden" />
          <h2 className="flex-1 text-lg font-bold">Carrinho</h2>
          <IconButton icon={Trash2} label="Esvaziar carrinho" onClick={empty} disabled={lines.length === 0} />
        </div>
        {orderType === 'table' ? (
          <p className="tint-source-table tinted flex h-11 items-center gap-2 rounded-md border px-3 font-semibold">
            <UtensilsCrossed aria-hidden className="size-5" />
            Mesa {sale.tableNumber} – Pedido de Mesa
          </p>
        ) : (
          <SegmentedControl
            fullWidth
            label="Tipo do pedido"
            segments={ORDER_TYPES}
            value={orderType}
            onChange={(type) => onChange({ orderType: type })}
          />
        )}
        {orderType === 'pickup' && (
          <Field label="Nome do Cliente (Opcional)" hideLabel>
            <TextInput
              value={sale.pickupName}
              onChange={(pickupName) => onChange({ pickupName })}
              placeholder="Nome do Cliente (Opcional)"
              autoComplete="off"
            />
          </Field>
        )}
        {orderType === 'delivery' && (
          <DeliveryCustomer customer={sale.customer} onChoose={(customer) => onChange({ customer })} />
        )}
      </header>

      {lines.length === 0 ? (
        <EmptyState icon={ShoppingCart} title="O carrinho está vazio" className="flex-1 py-4" />
      ) : (
        <ul aria-label="Itens do carrinho" className="divide-line mt-2 min-h-0 flex-1 divide-y overflow-y-auto px-4">
          {lines.map((line, index) => (
            <CartItem
              key={index}
              line={line}
              onChange={(changes) => onChange({ lines: changeLine(lines, index, changes) })}
            />
          ))}
        </ul>
      )}

      <footer className="border-line space-y-2 border-t px-4 py-3">
        <Amount label="Subtotal">{formatCurrency(subtotal)}</Amount>
        {deliveryFee > 0 && <Amount label="Taxa de Entrega">{formatCurrency(deliveryFee)}</Amount>}
        {orderType !== 'table' && (
          <AmountField
            label="Desconto"
            value={sale.discount || null}
            onChange={(discount) => onChange({ discount: discount ?? 0 })}
          />
        )}
        <Total label="Total" reais={total} />
        <Button variant="success" size="lg" fullWidth onClick={onFinish} loading={finishing} title="Ctrl+Enter">
          {FINISH[orderType]}
        </Button>
      </footer>
    </>
  );
}

/** What was just added is in view, however long the list. */
const reveal = (item: HTMLElement | null) => item?.scrollIntoView({ block: 'nearest' });

function CartItem({ line, onChange }: { line: CartLine; onChange: (changes: Partial<CartLine>) => void }) {
  const { productName, unitPrice, quantity, extras, notes } = line;
  return (
    <li ref={reveal} className="space-y-1.5 py-2.5">
      <div className="flex justify-between gap-3">
        <div className="min-w-0">
          <p className="line-clamp-2 font-semibold wrap-break-word">{productName}</p>
          <p className="text-muted text-sm">@ {formatCurrency(unitPrice)}</p>
        </div>
        <span className="font-bold whitespace-nowrap">{formatCurrency(lineTotal(line))}</span>
      </div>
      {extras.length > 0 && (
        <ul className="text-muted flex flex-wrap gap-x-3 text-sm">
          {extras.map((extra, index) => (
            <li key={index} className="wrap-break-word">
              + {extra.name} ({extra.quantity}x)
              {extra.price > 0 && ` + ${formatCurrency(extra.price * extra.quantity)}`}
            </li>
          ))}
        </ul>
      )}
      <div className="flex gap-2">
        <NumberInput
          stepper
          className="shrink-0"
          aria-label={`Quantidade de ${productName}`}
          min={0}
          nullable
          value={quantity}
          // Emptied, the field waits for another number.
          onChange={(count) => count !== null && onChange({ quantity: count })}
        />
        <TextInput
          aria-label={`Observação de ${productName}`}
          value={notes}
          onChange={(typed) => onChange({ notes: typed })}
          placeholder="Observação (ex: sem salada, bem passado...)"
          autoComplete="off"
        />
      </div>
    </li>
  );
}
