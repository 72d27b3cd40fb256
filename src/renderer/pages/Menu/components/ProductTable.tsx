import { cn } from '@renderer/lib';
import { Checkbox, HeadCell, LongTableBody, TableFrame, TableHead } from '@renderer/ui';
import type { ProductSummary } from '@shared/channels/menu';
import { useState } from 'react';

import { DraggableProductRow, productColumns, type ProductRowActions } from './DraggableProductRow';
import { SortableList } from './SortableList';

interface ProductTableProps extends ProductRowActions {
  products: readonly ProductSummary[];
  isQuickEditMode: boolean;
  selectedIds: ReadonlySet<number>;
  onSelectAll: () => void;
  onMove: (id: number, targetId: number) => void;
}

/** Lists the products of a category. Only visible rows are rendered, as one category may hold the whole menu. */
export function ProductTable({
  products,
  isQuickEditMode,
  selectedIds,
  onSelectAll,
  onMove,
  ...actions
}: ProductTableProps) {
  const [draggedId, setDraggedId] = useState<number | null>(null);
  const rowHeight = isQuickEditMode ? 104 : 68;
  const columns = productColumns(isQuickEditMode);
  const allSelected = products.every(({ id }) => selectedIds.has(id));

  return (
    <SortableList rows={products} onMove={onMove} onDragStart={setDraggedId} onDragEnd={() => setDraggedId(null)}>
      <TableFrame
        label="Produtos"
        className={cn(
          // With `table-fixed`, the columns keep their widths while staff scroll and other rows are rendered.
          '@container min-h-0 flex-1 max-lg:min-h-96 [&>table]:table-fixed',
          isQuickEditMode && '[&>table]:min-w-4xl',
        )}
      >
        <TableHead>
          {isQuickEditMode && <HeadCell className="w-8 p-0!" aria-label="Ordem" />}
          <HeadCell className={columns.select}>
            <span title="Marcar Todos">
              <Checkbox
                label="Marcar Todos"
                hideLabel
                checked={allSelected}
                indeterminate={!allSelected && products.some(({ id }) => selectedIds.has(id))}
                onChange={onSelectAll}
              />
            </span>
          </HeadCell>
          <HeadCell className={columns.product}>Produto</HeadCell>
          <HeadCell className={columns.options}>Complementos</HeadCell>
          <HeadCell align="right" className={columns.price}>
            Valor PDV
          </HeadCell>
          <HeadCell align="right" className={columns.channelPrice}>
            Valor iFood
          </HeadCell>
          <HeadCell align="right" className={columns.channelPrice}>
            Valor 99Food
          </HeadCell>
          <HeadCell align="center" className={columns.available}>
            Ativo
          </HeadCell>
          <HeadCell align="center" className={columns.integrations}>
            Integrações
          </HeadCell>
          <HeadCell align="center" className={columns.actions}>
            Ações
          </HeadCell>
        </TableHead>
        <LongTableBody
          rows={products}
          rowKey={({ id }) => id}
          rowHeight={rowHeight}
          heldIndex={draggedId ? products.findIndex(({ id }) => id === draggedId) : undefined}
        >
          {(product, index) => (
            <DraggableProductRow
              product={product}
              index={index}
              height={rowHeight}
              isSelected={selectedIds.has(product.id)}
              isQuickEditMode={isQuickEditMode}
              {...actions}
            />
          )}
        </LongTableBody>
      </TableFrame>
    </SortableList>
  );
}
