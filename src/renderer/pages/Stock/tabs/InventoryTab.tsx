/*
 * Shows the stocked products as a filterable table and opens the dialogs that work on one product.
 * The products are requested once without filters and narrowed in the renderer, so typing in the
 * search field sends no new request. The filters belong to the parent and change through
 * `onFilter`, while the open dialog is local state. Buttons in a row hand their product up to the
 * tab, which stores it with the dialog's name. The dialogs for adjusting stock and editing
 * ingredients reload the list when they succeed.
 */
import { LoadedWithWarning } from '@renderer/components/shared/LoadedWithWarning';
import { cn, useRequest } from '@renderer/lib';
import {
  Badge,
  Button,
  Cell,
  EmptyState,
  HeadCell,
  IconButton,
  LongTableBody,
  SearchInput,
  SegmentedControl,
  Select,
  TableFrame,
  TableHead,
  TableRow,
} from '@renderer/ui';
import type { InventoryProduct } from '@shared/channels/stock';
import { IpcChannel } from '@shared/types/ipc.types';
import { formatMoney } from '@shared/utils/money';
import { formatDecimal, referenceCost, type StockLevel, stockLevel } from '@shared/utils/stock';
import { PackageSearch, Plus, Truck } from 'lucide-react';
import { useState } from 'react';

import { IngredientModal } from '../components/IngredientModal';
import { ProductSuppliersModal } from '../components/ProductSuppliersModal';
import { StockAdjustModal } from '../components/StockAdjustModal';
import { filterInventory, type InventoryFilters } from '../inventory-filters';
import { PRODUCT_TYPE_BADGES } from '../labels';
import { formatUnitCost } from '../unit-cost';
import { READING_FAILURE, useStockRequest } from '../useStockRequest';

/**
 * `as const` keeps the values as the literals `ingredients` and `finished`. Without it they would
 * widen to `string` and no longer fit `filters.part`.
 */
const PARTS = [
  { value: 'ingredients', label: 'Insumos & Matérias-Primas' },
  { value: 'finished', label: 'Bebidas & Vendas Estocáveis' },
] as const;

/**
 * The value `null` stands for no restriction, as it does in the category list. The other values
 * are the stock levels that `DOTS` below also has to cover.
 */
const LEVELS = [
  { value: null, label: 'Qualquer Nível de Estoque' },
  { value: 'ok', label: 'Estoque Normal' },
  { value: 'low', label: 'Estoque Baixo (Threshold)' },
  { value: 'empty', label: 'Esgotado / Zeros' },
  { value: 'negative', label: 'Estoque Negativo' },
] as const;

/**
 * The parent owns the filters, so this tab keeps no copy of them that could get out of step.
 */
interface InventoryTabProps {
  filters: InventoryFilters;
  /**
   * Receives only the fields that change, such as `{ search: 'leite' }`. The parent has to merge
   * them into the current filters, or the other fields would be lost.
   */
  onFilter: (change: Partial<InventoryFilters>) => void;
}

/**
 * The name decides which product a dialog needs. Checking `dialog?.name` in the markup narrows the
 * type, so `dialog.product` is certain to exist for `adjust` and `suppliers`, but has to be read
 * with `?.` for `ingredient`.
 */
type OpenDialog =
  | { name: 'adjust' | 'suppliers'; product: InventoryProduct }
  /** `product` is the ingredient to edit. It is missing for a new one. */
  | { name: 'ingredient'; product?: InventoryProduct };

export function InventoryTab({ filters, onFilter }: InventoryTabProps) {
  // Holds the products of both parts and all levels. Its `reload` is passed on to the dialogs, so
  // a saved change appears in the table without waiting for a stock event.
  const inventory = useStockRequest(IpcChannel.STOCK_GET_PRODUCTS, []);
  // While there is no data, the list is empty. The category field then offers just "Todas as
  // Categorias", and the table does not have to wait for this request.
  const categories = useRequest(IpcChannel.MENU_GET_CATEGORIES, []).data ?? [];
  // One state for all the dialogs means that two can't be open at once. It keeps the product as it
  // was when the button was clicked; a later reload of the list does not replace it.
  const [dialog, setDialog] = useState<OpenDialog | null>(null);
  const closeDialog = () => setDialog(null);

  return (
    <div className="flex flex-col gap-4 lg:h-full">
      <div className="flex flex-wrap items-center justify-between gap-3">
        <SegmentedControl
          label="Parte do inventário"
          segments={PARTS}
          value={filters.part}
          onChange={(part) => onFilter({ part })}
        />
        {filters.part === 'ingredients' && (
          <Button variant="primary" icon={Plus} onClick={() => setDialog({ name: 'ingredient' })}>
            Cadastrar Insumo
          </Button>
        )}
      </div>
      <div className="flex flex-wrap gap-3">
        <SearchInput
          label="Pesquisar por nome ou código..."
          value={filters.search}
          onChange={(search) => onFilter({ search })}
          className="min-w-60 flex-1"
        />
        <Select
          aria-label="Categoria"
          className="w-60"
          value={filters.categoryId}
          onChange={(categoryId) => onFilter({ categoryId })}
          options={[
            { value: null, label: 'Todas as Categorias' },
            ...categories.map(({ id, name }) => ({ value: id, label: name })),
          ]}
        />
        <Select
          aria-label="Nível de estoque"
          className="w-72"
          value={filters.level}
          onChange={(level) => onFilter({ level })}
          options={LEVELS}
        />
      </div>
      <LoadedWithWarning request={inventory} failure={READING_FAILURE}>
        {(products) => (
          <InventoryTable
            products={filterInventory(products, filters)}
            onAdjust={(product) => setDialog({ name: 'adjust', product })}
            onEdit={(product) => setDialog({ name: 'ingredient', product })}
            onShowSuppliers={(product) => setDialog({ name: 'suppliers', product })}
          />
        )}
      </LoadedWithWarning>

      {dialog?.name === 'adjust' && (
        <StockAdjustModal product={dialog.product} onClose={closeDialog} onSuccess={inventory.reload} />
      )}
      {dialog?.name === 'suppliers' && (
        <ProductSuppliersModal productId={dialog.product.id} productName={dialog.product.name} onClose={closeDialog} />
      )}
      {dialog?.name === 'ingredient' && (
        <IngredientModal
          ingredientId={dialog.product?.id}
          categories={categories}
          onClose={closeDialog}
          onSuccess={inventory.reload}
        />
      )}
    </div>
  );
}

/**
 * The table keeps no state and opens nothing itself. It passes the whole product back, because the
 * dialogs need more than its id, for example the name.
 */
interface InventoryTableProps {
  products: InventoryProduct[];
  onAdjust: (product: InventoryProduct) => void;
  onEdit: (product: InventoryProduct) => void;
  onShowSuppliers: (product: InventoryProduct) => void;
}

/**
 * Height of a row in pixels. `LongTableBody` receives it to lay out the rows, and each row is also
 * styled with it. Both have to use the same number, or the positions would drift from the real
 * rows, more so the further down the list they are.
 */
const ROW_HEIGHT = 52;

/**
 * Gets the products already filtered. `table-fixed` takes the column widths from the head cells
 * instead of the contents, so columns do not jump when other rows come into view. The first column
 * has no width and gets the space that is left.
 */
function InventoryTable({ products, onAdjust, onEdit, onShowSuppliers }: InventoryTableProps) {
  // This covers both an empty inventory and filters that match nothing, which is why the text
  // suggests changing the filters. The table head is left out too.
  if (products.length === 0) {
    return (
      <EmptyState
        icon={PackageSearch}
        title="Nenhum item encontrado"
        description="Só aparecem produtos com controle de estoque. Mude os filtros ou a busca para ver outros."
        className="border-line bg-surface rounded-lg border"
      />
    );
  }
  return (
    <TableFrame
      label="Inventário"
      className="min-h-0 [&_td]:px-2.5 [&_th]:px-2.5 [&>table]:min-w-5xl [&>table]:table-fixed"
    >
      <TableHead>
        <HeadCell>Item / Insumo</HeadCell>
        <HeadCell className="w-24">Tipo</HeadCell>
        <HeadCell className="w-28">Categoria</HeadCell>
        <HeadCell align="right" className="w-28">
          Qtd Estoque
        </HeadCell>
        <HeadCell align="right" className="w-26">
          Custo Médio
        </HeadCell>
        <HeadCell align="right" className="w-38">
          Valor em Estoque
        </HeadCell>
        <HeadCell align="right" className="w-24">
          Mín / Máx
        </HeadCell>
        <HeadCell align="center" className="w-18">
          Status
        </HeadCell>
        <HeadCell className="w-56">Ações</HeadCell>
      </TableHead>
      <LongTableBody rows={products} rowKey={({ id }) => id} rowHeight={ROW_HEIGHT}>
        {(product, index) => {
          // A missing code is shown as "N/A". A maximum that is missing or 0 is shown as "-",
          // whereas the minimum is formatted even if it is 0: a minimum of 5 without a maximum
          // reads "5 / -".
          const { name, externalCode, productType, categoryName, stockQuantity, stockUnit, totalValue } = product;
          // Looked up once per row for both the tone and the label of the badge. The type matters
          // again further down, where only an ingredient gets the button for editing, because that
          // dialog handles ingredients.
          const type = PRODUCT_TYPE_BADGES[productType];
          return (
            <TableRow data-index={index} style={{ height: ROW_HEIGHT }} className="*:h-auto *:py-0">
              <Cell>
                <p className="truncate font-semibold" title={name}>
                  {name}
                </p>
                <p className="text-muted truncate text-sm">Cod: {externalCode || 'N/A'}</p>
              </Cell>
              <Cell>
                <Badge tone={type.tone}>{type.label}</Badge>
              </Cell>
              <Cell className="truncate" title={categoryName}>
                {categoryName}
              </Cell>
              <Cell align="right" className="font-semibold">
                {formatDecimal(stockQuantity)} {stockUnit}
              </Cell>
              <Cell align="right">{formatUnitCost(referenceCost(product))}</Cell>
              <Cell align="right">{formatMoney(totalValue)}</Cell>
              <Cell align="right">
                {formatDecimal(product.minStockThreshold)} /{' '}
                {product.maxStockThreshold ? formatDecimal(product.maxStockThreshold) : '-'}
              </Cell>
              <Cell align="center">
                <LevelDot level={stockLevel(product)} />
              </Cell>
              <Cell>
                <div className="flex items-center gap-1.5">
                  <Button size="sm" onClick={() => onAdjust(product)}>
                    Acerto
                  </Button>
                  {productType === 'ingredient' && (
                    <Button size="sm" onClick={() => onEdit(product)}>
                      Editar
                    </Button>
                  )}
                  <IconButton
                    size="sm"
                    icon={Truck}
                    label={`Fornecedores de ${name}`}
                    onClick={() => onShowSuppliers(product)}
                    className="ml-auto"
                  />
                </div>
              </Cell>
            </TableRow>
          );
        }}
      </LongTableBody>
    </TableFrame>
  );
}

/**
 * Every `StockLevel` needs an entry, which the type enforces. The labels are written separately
 * from those in `LEVELS`, so a change of wording has to be made in both places.
 */
const DOTS: Readonly<Record<StockLevel, { label: string; look: string }>> = {
  ok: { label: 'Estoque Normal', look: 'bg-success' },
  low: { label: 'Estoque Baixo', look: 'bg-amber' },
  empty: { label: 'Esgotado', look: 'bg-danger' },
  negative: { label: 'Estoque Negativo', look: 'bg-status-confirmed' },
};

/**
 * The dot differs only by colour, so the label is given twice: as a tooltip for the mouse and as
 * hidden text for screen readers.
 */
function LevelDot({ level }: { level: StockLevel }) {
  const { label, look } = DOTS[level];
  return (
    <span title={label} className={cn('inline-block size-3.5 rounded-full', look)}>
      <span className="sr-only">{label}</span>
    </span>
  );
}
