/*
 * Shows the dialog in which staff enter counted quantities for one stock count. A quantity lives
 * in `typed` from the first key press until it is saved and the reloaded count contains it, and
 * `countOf` merges both sources for display. Finishing the count sends whatever is still in
 * `typed`. Key presses are caught above the table, so that staff can work through the rows without
 * a mouse, and `row` tells the table which row they are in.
 */
import { LoadedWithWarning } from '@renderer/components/shared/LoadedWithWarning';
import { cn, orToast, useIpc } from '@renderer/lib';
import {
  Badge,
  Button,
  Cell,
  Dialog,
  HeadCell,
  IconButton,
  LongTableBody,
  NumberInput,
  SearchInput,
  SegmentedControl,
  TableFrame,
  TableHead,
  TableRow,
  toast,
  usePending,
} from '@renderer/ui';
import type { InventoryProduct, StockCount } from '@shared/channels/stock';
import { IpcChannel } from '@shared/types/ipc.types';
import { mentions } from '@shared/utils/search';
import { countLines, formatDecimal, referenceCost, roundQuantity } from '@shared/utils/stock';
import { Check, Undo2 } from 'lucide-react';
import { type KeyboardEvent, useRef, useState } from 'react';
import { flushSync } from 'react-dom';

import { type InventoryPart, isOfPart } from '../inventory-filters';
import { formatUnitCost } from '../unit-cost';
import { READING_FAILURE, useStockRequest } from '../useStockRequest';

/**
 * These segments only narrow the view. What belongs to the count is decided by the `part` prop.
 */
const PARTS: { value: InventoryPart | null; label: string }[] = [
  { value: null, label: 'Todos' },
  { value: 'ingredients', label: 'Insumos' },
  { value: 'finished', label: 'Bebidas' },
];

interface CountSheetProps {
  /**
   * The count as it was when the dialog opened. Its id stays valid, but its lines may grow old, so
   * the lines are read from `count` below.
   */
  session: StockCount;
  /** Which products are counted. Null for all. */
  part: InventoryPart | null;
  onClose: () => void;
}

/** The form for the counted quantities. The stock only changes when a manager approves the count. */
export function CountSheet({ session, part, onClose }: CountSheetProps) {
  const { invoke } = useIpc();
  const products = useStockRequest(IpcChannel.STOCK_GET_PRODUCTS, [session.categoryId]);
  const counts = useStockRequest(IpcChannel.STOCK_BALANCE_LIST, ['open']);
  // Takes the newest version of this count from the list. Until the list is loaded, or if the
  // count isn't in it, the version from the props has to do.
  const count = counts.data?.find(({ id }) => id === session.id) ?? session;
  /** Typed quantities that aren't saved yet, by product id. Null undoes the count of a product. */
  const [typed, setTyped] = useState<ReadonlyMap<number, number | null>>(new Map());
  const [search, setSearch] = useState('');
  const [shownPart, setShownPart] = useState<InventoryPart | null>(null);
  const [finishing, finish] = usePending(submit);

  const savedLines = new Map(countLines(count).map((line) => [line.productId, line]));
  // `toCount` is the basis for the totals in the header, so these don't change when staff search
  // or pick a segment. `shown` is the visible part of it, and row indexes refer to `shown`.
  const toCount = (products.data ?? []).filter((product) => part === null || isOfPart(product, part));
  const shown = toCount.filter(
    (product) => mentions(product.name, search) && (shownPart === null || isOfPart(product, shownPart)),
  );

  // Finds the two quantities of a row. A typed entry wins over a saved line, even if it is null:
  // after an undo, the row looks uncounted at once, although the line is still saved. A saved line
  // brings its own system quantity, so its divergence doesn't move with later stock changes. A
  // typed row is compared with the present stock. A typed 0 is a real count and stays 0.
  function countOf({ id, stockQuantity }: InventoryProduct) {
    const line = savedLines.get(id);
    if (!typed.has(id) && line) return { system: line.systemQuantity, counted: line.countedQuantity };
    return { system: stockQuantity, counted: typed.get(id) ?? null };
  }

  // Makes a new Map, because React skips the update if it gets the same object again. Starting
  // from `last` keeps entries that were typed in the meantime.
  const type = (productId: number, quantity: number | null) =>
    setTyped((last) => new Map(last).set(productId, quantity));

  // Saves one product's count, where null removes it. The typed entry is dropped only at the end,
  // and only if it was saved.
  async function save(productId: number, countedQuantity: number | null) {
    const request = invoke(IpcChannel.STOCK_BALANCE_SAVE, {
      countId: session.id,
      items: [{ productId, countedQuantity }],
    });
    // A quantity that couldn't be saved stays in `typed`, and is sent again when staff finish the count.
    if (!(await orToast(request, 'Erro ao salvar contagem', { id: 'count' }))) return;
    // The reload must come before the entry is dropped. Otherwise the row would fall back to the
    // old saved line for a moment, or look uncounted.
    await counts.reload();
    setTyped((last) => {
      const next = new Map(last);
      // Staff may type on while the request runs. If 5 was sent and the field now holds 7, the
      // entry stays, so the 7 isn't lost.
      if (last.get(productId) === countedQuantity) next.delete(productId);
      return next;
    });
  }

  // Sends the unsaved entries along with the request to finish, including nulls for undone counts.
  // Lines that are already saved aren't sent again. If the request fails, the dialog stays open
  // and `typed` is kept.
  async function submit() {
    const items = [...typed].map(([productId, countedQuantity]) => ({ productId, countedQuantity }));
    const request = invoke(IpcChannel.STOCK_BALANCE_SUBMIT, { countId: session.id, items });
    if (!(await orToast(request, 'Erro ao salvar contagem'))) return;
    toast.success('Contagem física finalizada! Enviada para aprovação do gerente.');
    onClose();
  }

  const searchField = useRef<HTMLInputElement>(null);
  const table = useRef<HTMLDivElement>(null);
  // The index in `shown` of the row that staff last moved to with the keyboard, or -1 before that.
  const [row, setRow] = useState(-1);

  function goToRow(index: number) {
    // Past either end, the focus moves to the search field. With 5 rows, Enter in the last one
    // asks for index 5, and the arrow up in the first one asks for -1. An empty list ends here,
    // too.
    if (index < 0 || index >= shown.length) return searchField.current?.select();
    // The table must render with the new `heldIndex` before the next line looks for the field. A
    // plain state update would take effect only after this function, so the search would run on
    // the old rows.
    flushSync(() => setRow(index));
    const field = table.current?.querySelector<HTMLInputElement>(`[data-index="${index}"] input`);
    field?.focus();
    field?.select();
  }

  /** Enter and the arrow keys move between the fields. Ctrl+Enter finishes the count. */
  function handleKeys(event: KeyboardEvent<HTMLElement>) {
    // Keys without a step are left to the field, and so are all keys pressed on buttons. The
    // handler is attached for the capture phase, so it runs before those of the fields inside.
    const step = STEPS[event.key];
    const target = event.target as HTMLElement;
    if (!step || target.tagName !== 'INPUT') return;
    event.preventDefault();
    // Keep the event from the field's own key handler, which changes the quantity when staff press an arrow key.
    event.stopPropagation();
    if (event.ctrlKey && event.key === 'Enter') {
      // Leaving the field first lets its blur handlers run before the count is finished.
      target.blur();
      return finish();
    }
    // The search field is in no row and so has no index. From there, Enter and both arrow keys
    // lead to the first row.
    const index = target.closest<HTMLElement>('[data-index]')?.dataset.index;
    goToRow(index === undefined ? 0 : Number(index) + step);
  }

  // `table` is the whole body of the dialog, including the search field. Escape therefore closes
  // the dialog only when the focus is outside it, such as on a button in the footer.
  function handleEscape() {
    if (table.current?.contains(document.activeElement)) searchField.current?.select();
    else onClose();
  }

  return (
    <Dialog
      size="xl"
      title="Realizar Balanço Físico (Inventário)"
      onClose={onClose}
      onEscape={handleEscape}
      closeOnBackdrop={false}
      busy={finishing}
      initialFocus={searchField}
      footer={
        <>
          <p className="text-muted mr-auto self-center text-sm">
            O gerente terá que aprovar o balanço antes de ajustar as quantidades no estoque real.
          </p>
          <Button onClick={onClose} disabled={finishing}>
            Continuar Depois
          </Button>
          <Button variant="primary" icon={Check} onClick={finish} disabled={finishing || !products.data}>
            {finishing ? 'Salvando...' : 'Finalizar Contagem'}
          </Button>
        </>
      }
    >
      {/* The <div> needs no role: it only handles the keys of the fields inside. */}
      {/* oxlint-disable-next-line jsx-a11y/no-static-element-interactions */}
      <div ref={table} onKeyDownCapture={handleKeys} className="flex h-[calc(100vh-15.5rem)] min-h-80 flex-col gap-4">
        <div className="flex flex-wrap items-center gap-3">
          <div className="mr-auto">
            <p className="flex items-center gap-2 text-lg font-bold">
              <Badge tone="info">Em Andamento</Badge>
              {session.name}
            </p>
            <p className="text-muted text-sm">
              Total de Itens: {toCount.length} · Contados:{' '}
              {toCount.filter((product) => countOf(product).counted !== null).length}
            </p>
          </div>
          <SegmentedControl label="Tipo" segments={PARTS} value={shownPart} onChange={setShownPart} />
          <SearchInput
            ref={searchField}
            label="Pesquisar item..."
            value={search}
            onChange={setSearch}
            className="w-72"
          />
        </div>
        <LoadedWithWarning request={products} failure={READING_FAILURE}>
          {() => (
            <TableFrame label="Itens a contar" className="min-h-0 flex-1 [&_input]:scroll-my-16 [&>table]:table-fixed">
              <TableHead>
                <HeadCell>Item</HeadCell>
                <HeadCell className="w-24">Unidade</HeadCell>
                <HeadCell align="right" className="w-32">
                  Qtd Sistema
                </HeadCell>
                <HeadCell className="w-44">Qtd Contada</HeadCell>
                <HeadCell align="right" className="w-40">
                  Divergência
                </HeadCell>
              </TableHead>
              <LongTableBody rows={shown} rowKey={({ id }) => id} rowHeight={ROW_HEIGHT} heldIndex={row}>
                {(product, index) => (
                  <CountRow
                    product={product}
                    index={index}
                    {...countOf(product)}
                    onType={(quantity) => type(product.id, quantity)}
                    onSave={(quantity) => void save(product.id, quantity)}
                  />
                )}
              </LongTableBody>
            </TableFrame>
          )}
        </LoadedWithWarning>
        <p className="text-muted text-sm max-md:hidden">
          <kbd>Enter</kbd> próximo item · <kbd>Esc</kbd> pesquisar · <kbd>Ctrl</kbd>+<kbd>Enter</kbd> finalizar
        </p>
      </div>
    </Dialog>
  );
}

const STEPS: Readonly<Record<string, number>> = { Enter: 1, ArrowDown: 1, ArrowUp: -1 };
/**
 * Used for the table's calculation and for the real height of the rows, which must agree.
 */
const ROW_HEIGHT = 60;

interface CountRowProps {
  product: InventoryProduct;
  index: number;
  system: number;
  /**
   * Null means not counted yet, which differs from a count of 0.
   */
  counted: number | null;
  /**
   * Called on every change in the field, whereas `onSave` waits until the field commits the
   * quantity.
   */
  onType: (quantity: number | null) => void;
  onSave: (quantity: number | null) => void;
}

function CountRow({ product, index, system, counted, onType, onSave }: CountRowProps) {
  const { name, stockUnit } = product;
  // An uncounted row shows 0 in a muted colour. Decimal subtraction leaves tiny errors, as 0.3 -
  // 0.1 gives 0.19999999999999998, so the result is rounded. With 10 in the system, a count of 12
  // shows +2 and a count of 8 shows a negative 2.
  const divergence = counted === null ? 0 : roundQuantity(counted - system);
  return (
    <TableRow data-index={index} style={{ height: ROW_HEIGHT }} className="*:h-auto *:py-0">
      <Cell>
        <p className="truncate font-semibold" title={name}>
          {name}
        </p>
        <p className="text-muted text-sm">Custo Ref: {formatUnitCost(referenceCost(product))}</p>
      </Cell>
      <Cell>{stockUnit}</Cell>
      <Cell align="right">{formatDecimal(system)}</Cell>
      <Cell>
        <NumberInput
          nullable
          aria-label={`Quantidade contada de ${name}`}
          decimals={3}
          unit={stockUnit}
          hideUnit
          min={0}
          // Until staff type a quantity, the field shows the present stock in grey.
          placeholder={formatDecimal(system)}
          value={counted}
          // An emptied field counts as 0. To undo the count of a product, staff press "Desfazer".
          onChange={(quantity) => onType(quantity ?? 0)}
          onCommit={(quantity) => onSave(quantity ?? 0)}
        />
      </Cell>
      <Cell align="right">
        <span className="inline-flex items-center gap-2">
          <strong className={divergence > 0 ? 'text-success' : divergence < 0 ? 'text-danger' : 'text-muted'}>
            {divergence > 0 && '+'}
            {formatDecimal(divergence, 2)}
          </strong>
          <IconButton
            size="sm"
            icon={Undo2}
            label={`Desfazer a contagem de ${name}`}
            onClick={() => {
              // Both calls are needed, in this order. The null in `typed` clears the row at once,
              // and `save` later drops the entry because it equals the null that was sent. An
              // older unsaved quantity would differ from it and stay.
              onType(null);
              onSave(null);
            }}
            tabIndex={-1}
            className={cn(counted === null && 'invisible')}
          />
        </span>
      </Cell>
    </TableRow>
  );
}
