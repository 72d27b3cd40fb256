/*
 * Shows one table's bill in a dialog: the header tells status, area and seats, the body lists what
 * was consumed, and the footer offers actions that depend on the status. The orders of the table
 * are flattened into lines that carry their order's time and status and the quantity still open. A
 * line with something left has a return button, which puts that line into state and so mounts the
 * return dialog. The other actions go to the caller through callbacks, and the list is derived
 * again from the `table` prop on each render, so a reload by the caller is what updates it.
 */
import { cn, formatCurrency, formatQuantity, formatTime, parseDbDate } from '@renderer/lib';
import { Badge, Button, Dialog, EmptyState, IconButton, TINTS, type Tone } from '@renderer/ui';
import type { BillLine, TableDetails } from '@shared/channels/tables';
import type { OrderStatus } from '@shared/types/values';
import { remainingQuantity } from '@shared/utils/table-bill';
import { ArrowLeftRight, HandCoins, Plus, Printer, Sparkles, Split, Undo2, UtensilsCrossed } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';

import { formatElapsedLong } from '../elapsed';
import { TABLE_STATUS_LABELS, TABLE_STATUS_STYLES } from '../table-status';
import { useDialogKeys } from '../useDialogKeys';
import { ReturnItemDialog } from './ReturnItemDialog';

/**
 * Callbacks that return `unknown` may be asynchronous. The footer buttons receive the function
 * itself, whereas the keyboard shortcut calls it and ignores the result.
 */
interface TableDetailModalProps {
  table: TableDetails;
  notice?: ReactNode;
  onClose: () => void;
  onAddOrder: () => void;
  onCloseBill: () => unknown;
  onTransfer: () => unknown;
  onSplitBill: () => void;
  onPrint: () => unknown;
  onSetAvailable: () => unknown;
  /** Loads the table again after an item was returned. */
  onSuccess: () => Promise<unknown>;
}

/**
 * A bill line joined with what its row needs from the order, so that the row can be drawn without
 * looking the order up. `remainingQty` decides whether the row is greyed out and whether the item
 * can be returned.
 */
interface TableConsumptionLine extends BillLine {
  createdAt: string;
  orderStatus: OrderStatus;
  remainingQty: number;
}

const RETURN_TEXTS = {
  missingReason: 'Informe o motivo da devolução',
  done: 'Item devolvido com sucesso!',
  failed: 'Erro ao devolver item',
};

/**
 * `onClose` and `onSuccess` are taken out by name because they are used here directly. What stays
 * in `actions` is the set of six callbacks that the footer expects, so a new prop also lands there
 * unless it is destructured too.
 */
export function TableDetailModal({ table, notice, onClose, onSuccess, ...actions }: TableDetailModalProps) {
  const { number, status, area, seats, occupiedSince, totalAmount } = table;
  // The line whose return dialog is open, or null if there is none. It is the object from the
  // render in which the button was pressed, so a later reload of `table` doesn't change it.
  const [returning, setReturning] = useState<BillLine | null>(null);
  const content = useRef<HTMLDivElement>(null);
  // The heading counts these lines, not units: a single line with quantity 3 counts as one item.
  const lines = consumptionOf(table);
  const isOccupied = status === 'occupied';
  // The `repeat` check makes one long press of Ctrl+Enter close the bill once instead of many
  // times. Testing `isOccupied` keeps the shortcut in step with the footer, which shows the
  // matching button for occupied tables only.
  useDialogKeys(content, ({ key, ctrlKey, repeat }) => {
    if (isOccupied && !repeat && ctrlKey && key === 'Enter') actions.onCloseBill();
  });

  // The return dialog is a sibling of the main one, not its child. Its `onClose` only clears
  // `returning` and leads back to the bill, while its `onEscape` gets the `onClose` of the whole
  // modal. In the title, a status without a style or label of its own is shown like an available
  // table.
  return (
    <>
      <Dialog
        size="lg"
        title={
          <span className="flex items-center gap-3">
            Mesa {number}
            <Badge tone={TABLE_STATUS_STYLES[status] ?? 'success'}>
              {TABLE_STATUS_LABELS[status] ?? TABLE_STATUS_LABELS.available}
            </Badge>
          </span>
        }
        description={
          <span className="flex flex-wrap gap-x-5">
            <span>Setor: {area || 'Salão'}</span>
            <span>Assentos: {seats} lugares</span>
            {isOccupied && occupiedSince && <span>Tempo: Ocupada há {formatElapsedLong(occupiedSince)}</span>}
          </span>
        }
        onClose={onClose}
        // Focus the content, not the first button: if staff press Enter twice to open a table, the second press would
        // start to remove an item from the bill.
        initialFocus={content}
        footer={<Actions status={status} totalAmount={totalAmount} {...actions} />}
      >
        <div ref={content} tabIndex={-1} className="scroll-m-5 outline-none">
          {notice}
          <h3 className="font-semibold">Consumo da Mesa ({lines.length} itens)</h3>
          {lines.length === 0 ? (
            <EmptyState
              icon={UtensilsCrossed}
              title="Nenhum item consumido"
              description="Inicie um novo pedido para esta mesa"
              className="py-6"
            />
          ) : (
            <ul className="divide-line divide-y">
              {lines.map((line) => (
                <ConsumptionLine key={line.id} line={line} onReturn={() => setReturning(line)} />
              ))}
            </ul>
          )}
        </div>
      </Dialog>
      {returning && (
        <ReturnItemDialog
          line={returning}
          texts={RETURN_TEXTS}
          onClose={() => setReturning(null)}
          onEscape={onClose}
          onReturned={onSuccess}
        />
      )}
    </>
  );
}

/**
 * Picking from the two source types keeps the footer in step with them: a callback renamed in the
 * modal's props stops this from compiling until it is renamed here too.
 */
type ActionsProps = Pick<TableDetails, 'status' | 'totalAmount'> &
  Pick<
    TableDetailModalProps,
    'onAddOrder' | 'onCloseBill' | 'onTransfer' | 'onSplitBill' | 'onPrint' | 'onSetAvailable'
  >;

/**
 * An occupied table can be transferred, split, printed and closed, and a table being cleaned can
 * be released. A new order can be started in each status, but that button is the primary one only
 * while the table isn't occupied.
 */
function Actions({ status, totalAmount, ...actions }: ActionsProps) {
  const isOccupied = status === 'occupied';
  // The middle block is rendered even when it has no content, because its `mr-auto` pushes the
  // buttons after it to the right. The total appears only above zero, so an occupied table without
  // consumption shows no amount.
  return (
    <>
      {isOccupied && (
        <div className="flex basis-full flex-wrap gap-2 max-sm:*:flex-1">
          <Button icon={ArrowLeftRight} onClick={actions.onTransfer}>
            Transferir
          </Button>
          <Button icon={Split} onClick={actions.onSplitBill}>
            Dividir
          </Button>
          <Button icon={Printer} onClick={actions.onPrint} className="sm:ml-auto">
            Imprimir Conta
          </Button>
        </div>
      )}
      <div className="mr-auto max-sm:basis-full">
        {isOccupied && totalAmount > 0 && (
          <>
            <p className="text-muted text-sm">Total Acumulado da Mesa</p>
            <p className="text-2xl leading-none font-bold">{formatCurrency(totalAmount)}</p>
          </>
        )}
        {status === 'cleaning' && (
          <Button icon={Sparkles} onClick={actions.onSetAvailable}>
            Liberar Mesa
          </Button>
        )}
      </div>
      <Button icon={Plus} variant={isOccupied ? 'secondary' : 'primary'} onClick={actions.onAddOrder}>
        Novo Pedido
      </Button>
      {isOccupied && (
        <Button icon={HandCoins} variant="success" onClick={actions.onCloseBill} title="Ctrl+Enter">
          Fechar Conta
        </Button>
      )}
    </>
  );
}

/** The items of all orders of the table, order by order, the oldest first. */
const consumptionOf = ({ orders }: TableDetails): TableConsumptionLine[] =>
  [...orders]
    .sort((a, b) => timeOf(a.createdAt) - timeOf(b.createdAt) || a.id - b.id)
    .flatMap(({ items, createdAt, status }) =>
      items.map((line) => ({ ...line, createdAt, orderStatus: status, remainingQty: remainingQuantity(line) })),
    );

/**
 * A time that can't be parsed counts as 0, which sorts its order before those with a present-day
 * time. Without the fallback the subtraction would give NaN, the comparison would fall through to
 * the ids for some pairs only, and the sort order would no longer be consistent.
 */
const timeOf = (stored: string): number => parseDbDate(stored)?.getTime() ?? 0;

/**
 * `Partial` makes a lookup possibly undefined, so the reader has to supply a fallback. An order in
 * a status not listed here is shown as `PENDING`.
 */
const PROGRESS: Partial<Record<OrderStatus, { label: string; tone: Tone }>> = {
  delivered: { label: 'Servido', tone: 'success' },
  ready: { label: 'Pronto', tone: 'success' },
  preparing: { label: 'Cozinha', tone: 'warning' },
};
/**
 * `as const` keeps the tone a literal type. Widened to `string`, it could no longer be used as a
 * `Tone`.
 */
const PENDING = { label: 'Pendente', tone: 'info' } as const;

/**
 * The amount beside the name is the unit price times the ordered quantity, so paid and cancelled
 * units don't lower it. Extras have rows of their own and count per unit of the product: an extra
 * with quantity 2 on a line with quantity 3 shows "(6x)", and at a price of 4 it comes to 24.
 */
function ConsumptionLine({ line, onReturn }: { line: TableConsumptionLine; onReturn: () => void }) {
  const { productName, quantity, unitPrice, paidQuantity, cancelledQuantity, extras, remainingQty } = line;
  // The status belongs to the order, so the lines of one order share the same label.
  const progress = PROGRESS[line.orderStatus] ?? PENDING;
  // The last column keeps its width even without a return button, so that the amounts stay aligned
  // from row to row.
  return (
    <li className={cn('flex gap-3 py-2.5', remainingQty === 0 && 'text-muted')}>
      <div className="min-w-0 flex-1">
        <p className="text-muted flex flex-wrap items-center gap-x-1.5 text-sm">
          <span className={cn('font-semibold text-(--tint)', TINTS[progress.tone])}>{progress.label}</span>
          <span>• {formatTime(line.createdAt)}</span>
          <span>• Pedido #{line.orderId}</span>
        </p>
        <div className="flex justify-between gap-4">
          <p className="min-w-0 font-semibold wrap-break-word">
            {formatQuantity(quantity)}x {productName}
          </p>
          <span className="font-semibold whitespace-nowrap">{formatCurrency(unitPrice * quantity)}</span>
        </div>
        {(paidQuantity > 0 || cancelledQuantity > 0) && (
          <p className="flex gap-2 text-sm font-medium">
            {paidQuantity > 0 && <span className="text-success">• Pago: {formatQuantity(paidQuantity)}</span>}
            {cancelledQuantity > 0 && (
              <span className="text-danger">• Cancelado: {formatQuantity(cancelledQuantity)}</span>
            )}
          </p>
        )}
        {extras.map((extra) => (
          <p key={extra.id} className="text-muted flex justify-between gap-4 text-sm">
            <span className="min-w-0 wrap-break-word">
              + {extra.extraName} ({extra.quantity * quantity}x)
            </span>
            <span className="whitespace-nowrap">{formatCurrency(extra.extraPrice * extra.quantity * quantity)}</span>
          </p>
        ))}
      </div>
      <div className="w-11 shrink-0">
        {remainingQty > 0 && <IconButton icon={Undo2} label="Devolver item" onClick={onReturn} />}
      </div>
    </li>
  );
}
