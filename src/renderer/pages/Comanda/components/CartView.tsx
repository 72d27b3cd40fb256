import { markAsMoved } from '@renderer/lib/stray-press';
import { formatMoney } from '@shared/utils/money';
import { linesTotal } from '@shared/utils/order-totals';
import { Minus, Plus, Send } from 'lucide-react';

import { type Cart, type CartLine, changeLine, discardCart, sendCart, stopSending } from '../carts';
import { useConnection } from '../connection';
import { menuPath, returnTo, tablePath } from '../navigation';
import { Button } from './Button';
import { Header } from './Header';
import { PressableIcon } from './PressableIcon';

/** Shows the cart of a table. The waiter can change it until it is being sent. */
export function CartView({ tableNumber, cart }: { tableNumber: number; cart: Cart | undefined }) {
  const { connection } = useConnection();
  const lines = cart?.lines ?? [];
  const isSending = cart?.state === 'sending';

  return (
    <div className="flex h-full flex-col">
      <Header
        title="Sacola"
        status={<p className="text-muted text-sm">Mesa {tableNumber}</p>}
        onBack={() => returnTo(isSending ? tablePath(tableNumber) : menuPath(tableNumber))}
      />
      <main className="min-h-0 flex-1 space-y-3 overflow-y-auto p-3">
        {cart?.state === 'onHold' && (
          <div role="alert" className="tint-danger tinted rounded-xl border p-4">
            <p className="mb-3 font-semibold">{cart.refusal}</p>
            <Button onPress={() => discardCart(tableNumber)}>Descartar o pedido</Button>
          </div>
        )}
        {lines.length === 0 && <p className="text-muted py-16 text-center text-lg">Sua sacola está vazia.</p>}
        <ul className="space-y-2.5">
          {lines.map((line) => (
            <Line
              key={line.productId}
              line={line}
              disabled={isSending}
              onChange={(change) => changeLine(tableNumber, line.productId, change)}
            />
          ))}
        </ul>
      </main>
      <footer key={cart?.movedTo} ref={markAsMoved} className="bg-surface border-line shrink-0 space-y-3 border-t p-3">
        {isSending && connection !== 'good' && (
          <div className="flex items-center justify-between gap-3">
            <p className="flex-1">O pedido será enviado assim que a conexão voltar.</p>
            <div>
              <Button onPress={() => stopSending(tableNumber)}>Corrigir</Button>
            </div>
          </div>
        )}
        <p className="flex items-baseline justify-between px-1 text-lg font-semibold">
          Total <b className="text-2xl">{formatMoney(linesTotal(lines))}</b>
        </p>
        {cart?.movedTo && !isSending && (
          <Button look="main" icon={Send} onPress={() => sendCart(tableNumber, 'thisTable')}>
            Enviar pedido: mesa {tableNumber}
          </Button>
        )}
        <Button
          look="main"
          icon={Send}
          busy={isSending}
          disabled={lines.length === 0}
          onPress={() => sendCart(tableNumber)}
        >
          {cart?.movedTo ? `Enviar pedido: mesa ${cart.movedTo}` : 'Enviar para Cozinha'}
        </Button>
      </footer>
    </div>
  );
}

interface LineProps {
  line: CartLine;
  disabled: boolean;
  onChange: (change: Partial<CartLine>) => void;
}

function Line({ line: { productName, unitPrice, quantity, notes }, disabled, onChange }: LineProps) {
  return (
    <li className="bg-surface border-line rounded-xl border p-3">
      <div className="flex items-center gap-2">
        <div className="min-w-0 flex-1">
          <h2 className="line-clamp-3 leading-snug font-semibold">{productName}</h2>
          <p className="text-muted">{formatMoney(unitPrice)} un</p>
        </div>
        <PressableIcon
          icon={Minus}
          label={`Menos ${productName}`}
          disabled={disabled}
          onPress={() => onChange({ quantity: quantity - 1 })}
          className="bg-sunken"
        />
        <output className="min-w-8 text-center text-xl font-bold">{quantity}</output>
        <PressableIcon
          icon={Plus}
          label={`Mais ${productName}`}
          disabled={disabled}
          onPress={() => onChange({ quantity: quantity + 1 })}
          className="bg-sunken"
        />
      </div>
      <input
        aria-label={`Observação de ${productName}`}
        placeholder="Observação (ex: sem salada, suco de manga...)"
        autoComplete="off"
        disabled={disabled}
        value={notes}
        onChange={({ target }) => onChange({ notes: target.value })}
        className="border-line-strong bg-canvas placeholder:text-muted mt-3 h-12 w-full rounded-lg border px-3"
      />
    </li>
  );
}
