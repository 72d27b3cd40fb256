/*
 * Renders one product of the menu table, either as plain text or, in quick-edit mode, as input
 * fields. Each change goes to the quick-edit store under the product's id, and the row reads it
 * back and lays it over the saved product. Displayed values therefore include unsaved edits in
 * both modes. Selecting, editing, deleting and changing the picture go to the callbacks of the
 * table. The column classes are kept in one function, so that widths and visibility depend on the
 * mode in one place.
 */
import { cn, formatCurrency, resolveImageUrl } from '@renderer/lib';
import { Badge, Cell, Checkbox, IconButton, MoneyInput, Switch, TableRow, TextInput } from '@renderer/ui';
import type { ProductSummary } from '@shared/channels/menu';
import { ImageIcon, Pencil, Trash2 } from 'lucide-react';
import { memo } from 'react';

import { type QuickEdit, useQuickEditStore } from '../quick-edits';
import { DragHandle, useSortableRow } from './SortableList';

/** The CSS classes of the columns. Quick-edit mode shows all columns that staff can edit, even in narrow windows. */
export const productColumns = (isQuickEditMode: boolean) => {
  const whenWide = (shown: string) => !isQuickEditMode && `hidden ${shown}`;
  return {
    select: 'w-12 px-1!',
    product: 'px-2!',
    options: 'hidden w-38 px-2! @6xl:table-cell',
    price: cn('px-2!', isQuickEditMode ? 'w-36' : 'w-30', whenWide('@md:table-cell')),
    channelPrice: cn('px-2!', isQuickEditMode ? 'w-36' : 'w-30', whenWide('@3xl:table-cell')),
    available: 'w-16 px-2!',
    integrations: cn('w-28 px-2!', whenWide('@2xl:table-cell')),
    actions: cn('w-24 px-1!', isQuickEditMode && 'hidden @6xl:table-cell'),
  };
};

/**
 * One table cell is rendered per entry, in this order. `as const` keeps the field names as literal
 * types, so that they can index the product and its edit.
 */
const MARKETPLACE_PRICES = [
  { field: 'ifoodPrice', label: 'Valor iFood' },
  { field: 'ninefoodPrice', label: 'Valor 99Food' },
] as const;

export interface ProductRowActions {
  onToggleSelect: (id: number) => void;
  onEdit: (id: number) => unknown;
  /**
   * Gets the product as passed to the row, without unsaved edits.
   */
  onDelete: (product: ProductSummary) => unknown;
  /**
   * Called only in quick-edit mode, when the thumbnail is a button.
   */
  onChangeImage: (id: number) => unknown;
}

interface DraggableProductRowProps extends ProductRowActions {
  product: ProductSummary;
  /**
   * Position of the row, written to the `data-index` attribute.
   */
  index: number;
  /**
   * Applied after the drag styles, so it wins over a height in them.
   */
  height: number;
  isSelected: boolean;
  isQuickEditMode: boolean;
}

/**
 * `memo` skips a render while the props are unchanged, so the parent must pass callbacks that keep
 * their identity, or it has no effect. Changes in the store still reach the row through its hooks.
 */
export const DraggableProductRow = memo(function DraggableProductRow({
  product,
  index,
  height,
  isSelected,
  isQuickEditMode,
  onToggleSelect,
  onEdit,
  onDelete,
  onChangeImage,
}: DraggableProductRowProps) {
  // The saved name. The accessible labels use it and so don't change while the user types a new
  // one, unlike `shown.name`.
  const { id, name, extraGroupCount } = product;
  // Used by the inputs and also by the two switches, which work outside quick-edit mode. An
  // emptied description is passed as null, not as an empty string.
  const setProductField = useQuickEditStore((store) => store.setProductField);
  // Each row reads its own unsaved changes. If the table passed them to the rows, every key press would render all rows
  // again.
  const edit: QuickEdit = useQuickEditStore((store) => store.pendingChanges.get(id)) ?? {};
  // Edits must be spread last to win. With a saved price of 20 and an edit `{ price: 25 }`, the
  // row shows 25 and keeps the other saved values. Null is a real edit too: `{ ifoodPrice: null }`
  // shows no iFood price. That's why the cells compare with `undefined` to find out whether a
  // price is unsaved.
  const shown = { ...product, ...edit };
  // Sorting follows the mode, as in the category list: the second argument is true whenever the
  // drag handle isn't rendered.
  const { row, handle } = useSortableRow(id, !isQuickEditMode);
  const columns = productColumns(isQuickEditMode);
  // Shown in two places that exclude each other: as a badge in its own column in wide containers,
  // and otherwise in front of the description. Both leave it out if the product has no groups.
  const options = `Complementos ${extraGroupCount}`;

  return (
    <TableRow
      ref={row.ref}
      style={{ ...row.style, height }}
      data-index={index}
      aria-selected={isSelected}
      className={cn('bg-surface *:h-auto *:py-0', isSelected && 'bg-brand/8', row.className)}
    >
      {isQuickEditMode && (
        <Cell className="px-0!">
          <DragHandle {...handle} label={`Mover ${name}`} />
        </Cell>
      )}
      <Cell className={columns.select}>
        <Checkbox label={`Selecionar ${name}`} hideLabel checked={isSelected} onChange={() => onToggleSelect(id)} />
      </Cell>
      <Cell className={columns.product}>
        <div className="flex items-center gap-3">
          <Thumbnail
            imagePath={shown.imagePath}
            className={isQuickEditMode ? undefined : '@max-md:hidden'}
            onChange={isQuickEditMode ? () => void onChangeImage(id) : undefined}
          />
          {isQuickEditMode ? (
            <div className="min-w-0 flex-1 space-y-1">
              <TextInput
                aria-label="Nome do produto"
                placeholder="Nome do produto"
                value={shown.name}
                onChange={(next) => setProductField(id, 'name', next)}
              />
              <TextInput
                aria-label="Descrição"
                placeholder="Sem descrição"
                value={shown.description ?? ''}
                onChange={(next) => setProductField(id, 'description', next || null)}
              />
            </div>
          ) : (
            <div className="min-w-0 overflow-hidden @md:max-h-15">
              <p className="line-clamp-2 leading-5 font-semibold @md:line-clamp-3" title={shown.name}>
                {shown.name}
              </p>
              <p className="text-muted hidden truncate text-sm @md:block" title={shown.description ?? undefined}>
                {extraGroupCount > 0 && <span className="text-info font-semibold @6xl:hidden">{`${options} • `}</span>}
                {shown.description || 'Sem descrição'}
              </p>
              <p className="text-sm @md:hidden">{formatCurrency(shown.price)}</p>
            </div>
          )}
        </div>
      </Cell>
      <Cell className={columns.options}>{extraGroupCount > 0 && <Badge tone="info">{options}</Badge>}</Cell>
      <Cell align="right" className={cn(columns.price, 'font-semibold')}>
        {isQuickEditMode ? (
          <MoneyInput
            aria-label="Valor PDV"
            value={shown.price}
            onChange={(next) => setProductField(id, 'price', next)}
          />
        ) : (
          <Price amount={shown.price} isUnsaved={edit.price !== undefined} />
        )}
      </Cell>
      {MARKETPLACE_PRICES.map(({ field, label }) => (
        <Cell key={field} align="right" className={columns.channelPrice}>
          {isQuickEditMode ? (
            <MoneyInput
              nullable
              aria-label={label}
              placeholder="–"
              value={shown[field]}
              onChange={(next) => setProductField(id, field, next)}
            />
          ) : (
            <Price amount={shown[field]} isUnsaved={edit[field] !== undefined} />
          )}
        </Cell>
      ))}
      <Cell align="center" className={columns.available}>
        <Switch
          label={`${name}: ativo`}
          className="align-middle"
          checked={shown.available}
          onChange={(next) => setProductField(id, 'available', next)}
        />
      </Cell>
      <Cell align="center" className={columns.integrations}>
        <Switch
          label={`${name}: integrações`}
          className="align-middle"
          checked={shown.integrationsAvailable}
          onChange={(next) => setProductField(id, 'integrationsAvailable', next)}
        />
      </Cell>
      <Cell align="center" className={cn(columns.actions, 'whitespace-nowrap')}>
        <IconButton
          icon={Pencil}
          label="Editar produto"
          size="sm"
          disabled={isQuickEditMode}
          onClick={() => onEdit(id)}
        />
        <IconButton
          icon={Trash2}
          label="Excluir produto"
          variant="danger"
          size="sm"
          disabled={isQuickEditMode}
          onClick={() => onDelete(product)}
        />
      </Cell>
    </TableRow>
  );
});

/** Shows a price, or "–" if a marketplace has no price of its own. Prices that aren't saved yet are highlighted. */
const Price = ({ amount, isUnsaved }: { amount: number | null; isUnsaved: boolean }) => (
  <span
    title={isUnsaved ? 'Ainda não salvo' : undefined}
    className={cn(amount === null && 'text-muted', isUnsaved && 'font-semibold text-info')}
  >
    {amount === null ? '–' : formatCurrency(amount)}
  </span>
);

interface ThumbnailProps {
  imagePath: string | null;
  /**
   * Its presence makes the thumbnail a button. Without it the picture is only shown.
   */
  onChange?: () => void;
  /**
   * Applies only to the plain picture. The row uses it to hide the picture in narrow containers
   * outside quick-edit mode.
   */
  className?: string;
}

function Thumbnail({ imagePath, onChange, className }: ThumbnailProps) {
  // Null and an empty path both lead to the placeholder icon. The empty `alt` keeps screen readers
  // from announcing a picture whose product name stands beside it.
  const picture = imagePath ? (
    <img src={resolveImageUrl(imagePath)} alt="" loading="lazy" className="size-full object-cover" />
  ) : (
    <ImageIcon aria-hidden className="size-5" />
  );
  // Shared by both versions, so the picture keeps its size when the mode changes. The button lifts
  // the clipping of overflow and leaves it to an inner span.
  const look = 'flex size-10 shrink-0 items-center justify-center overflow-hidden rounded-md bg-sunken text-muted';
  if (!onChange) return <span className={cn(look, className)}>{picture}</span>;
  return (
    <button
      type="button"
      title="Clique para alterar a imagem"
      aria-label="Alterar imagem"
      onClick={onChange}
      className={cn(look, 'group/picture relative touch-area overflow-visible')}
    >
      <span className="flex size-full items-center justify-center overflow-hidden rounded-md">{picture}</span>
      <span className="bg-backdrop text-on-brand absolute inset-0 flex items-center justify-center rounded-md opacity-0 transition-opacity group-hover/picture:opacity-100 group-focus-visible/picture:opacity-100">
        <Pencil aria-hidden className="size-4" />
      </span>
    </button>
  );
}
