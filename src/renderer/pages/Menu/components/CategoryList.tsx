/*
 * Lists the categories, and lets staff select, rename, delete and reorder them. A new order goes
 * to the quick-edit store, while selecting, renaming and deleting go to the callbacks of the page.
 * The list remembers which entry is being renamed, and that entry swaps its buttons for a text
 * field. The field reports its end through `onEdit(null)`, after which the entry takes the
 * keyboard focus back if nothing else has it.
 */
import { cn } from '@renderer/lib';
import { IconButton, TextInput } from '@renderer/ui';
import type { CategorySummary } from '@shared/channels/menu';
import { ChevronRight, Pencil, Trash2 } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';

import { useQuickEditStore } from '../quick-edits';
import { DragHandle, moveTo, SortableList, useSortableRow } from './SortableList';

interface CategoryListProps {
  categories: readonly CategorySummary[];
  selectedId: number | undefined;
  isQuickEditMode: boolean;
  onSelect: (id: number) => void;
  /** Resolves to true if the new name was saved. */
  onRename: (id: number, name: string) => Promise<boolean>;
  /**
   * Gets the whole category, not just its id as the other callbacks do.
   */
  onDelete: (category: CategorySummary) => unknown;
  className?: string;
}

/**
 * `actions` holds the callbacks and `isQuickEditMode`, which each entry receives unchanged.
 */
export function CategoryList({ categories, selectedId, className, ...actions }: CategoryListProps) {
  // A single id for the whole list, so at most one name field is open. Null means that none is.
  const [editingCategoryId, setEditingCategoryId] = useState<number | null>(null);
  const moveCategories = useQuickEditStore((store) => store.moveCategories);
  return (
    <SortableList rows={categories} onMove={(id, targetId) => moveCategories(moveTo(categories, id, targetId))}>
      <ul className={className}>
        {categories.map((category) => (
          <DraggableCategoryItem
            key={category.id}
            category={category}
            isSelected={category.id === selectedId}
            isEditing={category.id === editingCategoryId}
            onEdit={setEditingCategoryId}
            {...actions}
          />
        ))}
      </ul>
    </SortableList>
  );
}

interface DraggableCategoryItemProps extends Pick<
  CategoryListProps,
  'isQuickEditMode' | 'onSelect' | 'onRename' | 'onDelete'
> {
  category: CategorySummary;
  isSelected: boolean;
  isEditing: boolean;
  /**
   * Opens the name field of the category with this id, or closes the open one if given null.
   */
  onEdit: (id: number | null) => void;
}

function DraggableCategoryItem({
  category,
  isSelected,
  isEditing,
  isQuickEditMode,
  onSelect,
  onEdit,
  onRename,
  onDelete,
}: DraggableCategoryItemProps) {
  const { id, name, active, productCount } = category;
  // The second argument is true outside quick-edit mode, when the entry renders no drag handle
  // either.
  const { row, handle } = useSortableRow(id, !isQuickEditMode);
  // Null while the name field is shown, because the button isn't rendered then.
  const entry = useRef<HTMLButtonElement>(null);
  // The value of `isEditing` at the last run of the effect. It's a ref because changing it needs
  // no new render.
  const wasEditing = useRef(false);
  // Starts as false, so entries don't grab the focus when the list first appears. The test for
  // `body` keeps the focus where it is if the user ended the renaming by clicking another control.
  useEffect(() => {
    // Enter and Escape remove the name field. The focus then moves to the category's button, for keyboard users.
    if (wasEditing.current && document.activeElement === document.body) entry.current?.focus();
    // Must come after the test above, which needs the previous value.
    wasEditing.current = isEditing;
  }, [isEditing]);
  // The button's `before` layer is sized by the `li`, the nearest positioned ancestor. Making the
  // button itself `relative` would shrink the pressable area to the button. The pencil and bin
  // come later in the markup and are positioned too, so they lie above that layer.
  return (
    <li
      {...row}
      className={cn(
        'group relative flex min-h-14 items-center py-1.5 rounded-md bg-surface pr-2',
        isQuickEditMode ? 'pl-0' : 'pl-2',
        isSelected ? 'bg-brand/10' : 'hover:bg-sunken',
        row.className,
      )}
    >
      {isQuickEditMode && <DragHandle {...handle} label={`Mover ${name}`} />}
      {isEditing ? (
        <RenameField category={category} onRename={onRename} onEnd={() => onEdit(null)} />
      ) : (
        <>
          <button
            ref={entry}
            type="button"
            aria-current={isSelected || undefined}
            onClick={() => onSelect(id)}
            className={cn(
              // The invisible `before` element lets the button react to presses anywhere in the entry.
              'min-w-0 flex-1 px-1 text-left before:absolute before:inset-0 before:rounded-md',
              !active && 'text-muted',
            )}
          >
            <span
              className={cn('line-clamp-2 leading-5 font-semibold', isSelected && 'text-brand-strong')}
              title={name}
            >
              {name}
            </span>
            <span className="text-muted block text-sm">
              {productCount} {productCount === 1 ? 'produto' : 'produtos'}
            </span>
          </button>
          <span
            className={cn(
              // Hidden by scale, because buttons with opacity 0 react to taps. The transition must stay: a tap also counts as
              // hovering, and would press a button that appears at once.
              'absolute right-8 flex scale-0 rounded-md bg-surface shadow-sm transition-transform group-focus-within:scale-100 group-hover:scale-100',
              isSelected && '[@media(hover:none),(any-pointer:coarse)]:scale-100',
            )}
          >
            <IconButton icon={Pencil} label="Renomear categoria" size="sm" onClick={() => onEdit(id)} />
            <IconButton
              icon={Trash2}
              label="Excluir categoria"
              variant="danger"
              size="sm"
              onClick={() => onDelete(category)}
            />
          </span>
          <ChevronRight aria-hidden className="text-muted pointer-events-none size-5 shrink-0" />
        </>
      )}
    </li>
  );
}

interface RenameFieldProps {
  category: CategorySummary;
  onRename: CategoryListProps['onRename'];
  onEnd: () => void;
}

function RenameField({ category, onRename, onEnd }: RenameFieldProps) {
  // Read once when the field opens. A later change of `category.name` doesn't overwrite what the
  // user is typing.
  const [name, setName] = useState(category.name);
  // Blocks a second `save`, since a blur can follow Enter or Escape. A ref, unlike state, has its
  // new value at once, before the next render.
  const isEditEnded = useRef(false);

  // Runs on Enter and on blur. The field closes if there is nothing to save or the rename
  // succeeded. If `onRename` resolves to false, the field stays open with the typed text and the
  // guard is lifted for another try.
  async function save() {
    if (isEditEnded.current) return;
    isEditEnded.current = true;
    const typed = name.trim();
    // The order matters: an empty or unchanged name ends the editing before `onRename` is called.
    // For a category named "Bebidas", typing "Bebidas " trims to the same name and sends nothing.
    if (!typed || typed === category.name || (await onRename(category.id, typed))) onEnd();
    else isEditEnded.current = false;
  }

  return (
    <TextInput
      aria-label="Nome da categoria"
      ref={focusAndSelect}
      value={name}
      onChange={setName}
      onBlur={save}
      onKeyDown={(event) => {
        if (event.key === 'Enter') void save();
        if (event.key !== 'Escape') return;
        // Set before `onEnd`, so that a blur caused by removing the field can't save the name the
        // user has just discarded.
        isEditEnded.current = true;
        onEnd();
      }}
      className="py-1.5"
    />
  );
}

/**
 * Defined outside the component to keep its identity. React calls a new ref function after each
 * render, which would select the whole text again at every key press. It also passes null when the
 * field is removed.
 */
const focusAndSelect = (input: HTMLInputElement | null) => input?.select();
