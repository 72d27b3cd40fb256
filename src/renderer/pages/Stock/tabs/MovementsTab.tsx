/*
 * Shows the log of stock movements page by page, filtered by product and type, and exports it as
 * CSV on the desktop. The parent owns the choice of filters and page. Every change goes up through
 * `onChoose` and comes back as a new `choice`, which is also the argument of the log request.
 * Unlike filters applied in the renderer, a change here therefore asks for other data.
 */
import { LoadedWithWarning } from '@renderer/components/shared/LoadedWithWarning';
import { isDesktop, orToast, parseDbDate, useIpc } from '@renderer/lib';
import { Button, type Column, Combobox, EmptyState, Pagination, Select, Table, toast } from '@renderer/ui';
import type { ListedMovement } from '@shared/channels/stock';
import { IpcChannel } from '@shared/types/ipc.types';
import { STOCK_MOVEMENT_TYPES, type StockMovementType } from '@shared/types/values';
import { formatMoney } from '@shared/utils/money';
import { formatDecimal, STOCK_OPERATIONS } from '@shared/utils/stock';
import { FileDown, ScrollText } from 'lucide-react';

import { SignedQuantity } from '../components/SignedQuantity';
import { READING_FAILURE, useStockRequest } from '../useStockRequest';

/**
 * The options are built from the shared list of types, so a new type appears here by itself. The
 * labels come from the same map as the operation column, which keeps the filter and the table in
 * the same words. `null` means no filter.
 */
const TYPES: { value: StockMovementType | null; label: string }[] = [
  { value: null, label: 'Qualquer Tipo de Movimentação' },
  ...STOCK_MOVEMENT_TYPES.map((value) => ({ value, label: STOCK_OPERATIONS[value] })),
];

/** The order or purchase that has changed the stock. Undefined if staff changed it by hand. */
function originOf({ orderId, purchaseOrderId }: ListedMovement): string | undefined {
  // The order is checked first, so it would win if a movement had both ids. With `orderId` 12 the
  // result is "Pedido #12"; with neither id the second line of the cell stays empty.
  if (orderId) return `Pedido #${orderId}`;
  return purchaseOrderId ? `Compra #${purchaseOrderId}` : undefined;
}

const COLUMNS: Column<ListedMovement>[] = [
  {
    key: 'time',
    header: 'Data / Hora',
    // A date that can't be parsed gives undefined, and the cell stays empty instead of throwing an
    // error.
    cell: ({ createdAt }) => parseDbDate(createdAt)?.toLocaleString('pt-BR'),
    className: 'w-28',
  },
  {
    key: 'product',
    header: 'Produto',
    cell: ({ productName }) => <strong className="line-clamp-2 wrap-anywhere">{productName}</strong>,
    className: 'min-w-40',
  },
  {
    key: 'type',
    header: 'Operação',
    cell: (movement) => (
      <>
        <p>{STOCK_OPERATIONS[movement.type]}</p>
        <p className="text-muted text-sm">{originOf(movement)}</p>
      </>
    ),
    className: 'whitespace-nowrap',
  },
  {
    key: 'before',
    header: 'Anterior',
    cell: ({ previousStock }) => formatDecimal(previousStock),
    align: 'right',
    className: 'px-2!',
  },
  {
    key: 'change',
    header: 'Variação',
    cell: ({ quantity, productUnit }) => <SignedQuantity quantity={quantity} unit={productUnit} />,
    align: 'right',
    className: 'px-2!',
  },
  {
    key: 'after',
    header: 'Novo Estoque',
    cell: ({ newStock }) => <strong>{formatDecimal(newStock)}</strong>,
    align: 'right',
    className: 'px-2!',
  },
  {
    key: 'cost',
    header: 'Custo Ref',
    // A movement without a unit cost is shown with a cost of 0.
    cell: ({ unitCost }) => formatMoney(unitCost ?? 0),
    align: 'right',
    className: 'px-2!',
  },
  { key: 'who', header: 'Responsável', cell: ({ createdBy }) => createdBy },
  {
    key: 'reason',
    header: 'Justificativa',
    // The text is cut after two lines, so the tooltip holds the full reason. `??` turns null into
    // undefined because `title` does not accept null, while `||` also replaces an empty reason
    // with "-".
    cell: ({ reason }) => (
      <p className="line-clamp-2" title={reason ?? undefined}>
        {reason || '-'}
      </p>
    ),
    className: 'min-w-40 max-w-60',
  },
];

/**
 * Both the filters and the position in the log. Null for `productId` or `type` means no
 * restriction, and `page` counts from 1.
 */
export interface MovementChoice {
  productId: number | null;
  type: StockMovementType | null;
  page: number;
}

/**
 * `onChoose` takes a complete choice, not a partial one, so callers in this tab spread the current
 * choice first.
 */
interface MovementsTabProps {
  choice: MovementChoice;
  onChoose: (choice: MovementChoice) => void;
}

export function MovementsTab({ choice, onChoose }: MovementsTabProps) {
  const { invoke } = useIpc();
  // Needed just to fill the product field. Until the data is there the field has no options, but
  // the log below loads independently.
  const products = useStockRequest(IpcChannel.STOCK_GET_PRODUCTS, []).data ?? [];
  // `keepPrevious` lets the table keep its rows while another page or filter loads, so it does not
  // vanish with every click.
  const log = useStockRequest(IpcChannel.STOCK_GET_MOVEMENTS, [choice], { keepPrevious: true });
  /** Changes a filter. The new list begins on page 1, because it may have fewer pages than the old one. */
  const filter = (change: Partial<MovementChoice>) => onChoose({ ...choice, ...change, page: 1 });

  // Exports by the chosen filters. The page is left out of the request, because it only says which
  // part of the log is on the screen.
  async function exportFile() {
    const { productId, type } = choice;
    const path = await orToast(invoke(IpcChannel.STOCK_EXPORT, { productId, type }), 'Erro ao exportar CSV');
    // The success message needs the path of the file. Without one, for example after an error that
    // `orToast` has already reported, nothing more is shown.
    if (path) toast.info('Exportação gerada com sucesso! (CSV gravado)', { description: `Salvo em: ${path}` });
  }

  // The page count is rounded up so that a last, partly filled page can be reached: 101 movements
  // at 50 a page give 3 pages. The pagination calls `onChoose` directly, because `filter` would
  // set the page back to 1.
  return (
    <div className="flex flex-col gap-4 lg:h-full">
      <div className="flex flex-wrap items-center gap-3">
        <Combobox
          aria-label="Produto"
          placeholder="Todos os Insumos / Produtos"
          options={products.map(({ id, name }) => ({ value: id, label: name }))}
          value={choice.productId}
          onChange={(productId) => filter({ productId })}
          className="w-96"
        />
        <Select
          aria-label="Tipo de movimentação"
          options={TYPES}
          value={choice.type}
          onChange={(type) => filter({ type })}
          className="w-80"
        />
        {isDesktop() && (
          <Button icon={FileDown} onClick={exportFile} className="ml-auto">
            Exportar CSV Filtrado
          </Button>
        )}
      </div>
      <LoadedWithWarning request={log} failure={READING_FAILURE}>
        {({ movements, total, limit }) => (
          <>
            <Table
              label="Movimentações"
              columns={COLUMNS}
              rows={movements}
              rowKey={({ id }) => id}
              className="min-h-0"
              empty={
                <EmptyState
                  icon={ScrollText}
                  title="Nenhuma movimentação"
                  className="border-line bg-surface rounded-lg border"
                />
              }
            />
            <Pagination
              page={choice.page}
              pageCount={Math.ceil(total / limit)}
              onChange={(page) => onChoose({ ...choice, page })}
            />
          </>
        )}
      </LoadedWithWarning>
    </div>
  );
}
