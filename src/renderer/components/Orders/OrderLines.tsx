import { formatCurrency, formatQuantity } from '@renderer/lib';
import { cn } from '@renderer/lib/cn';
import { Badge } from '@renderer/ui';
import { roundToCents } from '@shared/utils/money';

import { lineAmount, type ShownLine } from './order-details';

export const OrderLines = ({ lines, source }: { lines: ShownLine[]; source: string }) => (
  <ul className="divide-line divide-y">
    {lines.map((line) => (
      <OrderLine key={line.id} line={line} source={source} />
    ))}
  </ul>
);

function OrderLine({ line, source }: { line: ShownLine; source: string }) {
  const { productName, quantity, unitPrice, notes, paidQuantity, cancelledQuantity, extras = [] } = line;
  const isReturned = cancelledQuantity >= quantity;
  return (
    <li className="py-2.5">
      <div className="flex items-baseline justify-between gap-4">
        <div className="flex min-w-0 flex-wrap items-center gap-2">
          <span className={cn('min-w-0 font-semibold wrap-break-word', isReturned && 'text-danger line-through')}>
            {formatQuantity(quantity)}x {productName}
          </span>
          {cancelledQuantity > 0 && (
            <Badge tone="danger">
              {isReturned ? 'DEVOLVIDO TOTAL' : `${formatQuantity(cancelledQuantity)} DEVOLVIDO`}
            </Badge>
          )}
          {paidQuantity > 0 && <Badge tone="success">{formatQuantity(paidQuantity)} PAGO</Badge>}
        </div>
        <span className="font-semibold whitespace-nowrap">{formatCurrency(lineAmount(line, source))}</span>
      </div>
      {extras.length > 0 && (
        <dl className="bg-sunken text-muted mt-1.5 rounded-md px-3 py-2 text-sm">
          <Price name="Preço Base" price={roundToCents(unitPrice * quantity)} />
          {extras.map((extra) => (
            <Price
              key={extra.id}
              name={`+ ${extra.extraName} (${extra.quantity}x)`}
              price={roundToCents(extra.extraPrice * extra.quantity * quantity)}
            />
          ))}
        </dl>
      )}
      {notes && <p className="text-warning mt-1 wrap-break-word italic">Observação: {notes}</p>}
    </li>
  );
}

const Price = ({ name, price }: { name: string; price: number }) => (
  <div className="flex justify-between gap-4">
    <dt className="min-w-0 wrap-break-word">{name}</dt>
    <dd>{formatCurrency(price)}</dd>
  </div>
);
