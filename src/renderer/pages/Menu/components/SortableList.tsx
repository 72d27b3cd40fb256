import {
  type Announcements,
  closestCenter,
  DndContext,
  KeyboardSensor,
  type Modifier,
  PointerSensor,
  type ScreenReaderInstructions,
  useSensor,
  useSensors,
} from '@dnd-kit/core';
import {
  arrayMove,
  SortableContext,
  sortableKeyboardCoordinates,
  useSortable,
  verticalListSortingStrategy,
} from '@dnd-kit/sortable';
import { CSS } from '@dnd-kit/utilities';
import { GripVertical } from 'lucide-react';
import { type ReactNode, useMemo } from 'react';

interface SortableListProps {
  /** The id and the name of each child, in the order of the children. */
  rows: readonly { id: number; name: string }[];
  /**
   * Called when staff have dropped the row `id` on the row `targetId`. The dropped row should take that row's place.
   */
  onMove: (id: number, targetId: number) => void;
  onDragStart?: (id: number) => void;
  onDragEnd?: () => void;
  children: ReactNode;
}

// Create these objects only once. New objects at each rendering would make React render all rows again.
const pointerOptions = { activationConstraint: { distance: 8 } };
const keyboardOptions = { coordinateGetter: sortableKeyboardCoordinates };
const vertically: Modifier = ({ transform }) => ({ ...transform, x: 0 });
const instructions: ScreenReaderInstructions = {
  draggable: 'Para mover, pressione espaço, use as setas e pressione espaço de novo. Esc cancela.',
};

/** A list whose rows can be dragged up and down by their handles, with the mouse, a finger or the keyboard. */
export function SortableList({ rows, onMove, onDragStart, onDragEnd, children }: SortableListProps) {
  const sensors = useSensors(useSensor(PointerSensor, pointerOptions), useSensor(KeyboardSensor, keyboardOptions));
  const ids = useMemo(() => rows.map(({ id }) => id), [rows]);
  const announcements = useMemo(() => announce(rows), [rows]);
  return (
    <DndContext
      sensors={sensors}
      collisionDetection={closestCenter}
      modifiers={[vertically]}
      accessibility={{ announcements, screenReaderInstructions: instructions }}
      onDragStart={({ active }) => onDragStart?.(Number(active.id))}
      onDragCancel={onDragEnd}
      onDragEnd={({ active, over }) => {
        onDragEnd?.();
        if (over && over.id !== active.id) onMove(Number(active.id), Number(over.id));
      }}
    >
      <SortableContext items={ids} strategy={verticalListSortingStrategy}>
        {children}
      </SortableContext>
    </DndContext>
  );
}

export function moveTo(order: readonly { id: number }[], id: number, targetId: number): number[] {
  const ids = order.map((row) => row.id);
  return arrayMove(ids, ids.indexOf(id), ids.indexOf(targetId));
}

/** Makes a row of a `SortableList` draggable. Returns the properties for the row's element and for its `DragHandle`. */
export function useSortableRow(id: number, disabled: boolean) {
  const { setNodeRef, setActivatorNodeRef, attributes, listeners, transform, transition, isDragging } = useSortable({
    id,
    disabled,
  });
  return {
    row: {
      ref: setNodeRef,
      style: { transform: CSS.Translate.toString(transform), transition },
      className: isDragging ? 'relative z-5 bg-raised shadow-lg' : undefined,
    },
    handle: { ref: setActivatorNodeRef, ...attributes, ...listeners },
  };
}

type DragHandleProps = ReturnType<typeof useSortableRow>['handle'] & { label: string };

export function DragHandle({ label, ...rest }: DragHandleProps) {
  return (
    <button
      type="button"
      {...rest}
      aria-label={label}
      // `z-1` puts the handle above the row's button, which may cover the whole row.
      className="text-muted hover:text-ink relative z-1 flex h-11 w-8 shrink-0 cursor-grab touch-none items-center justify-center rounded-md active:cursor-grabbing"
    >
      <GripVertical aria-hidden className="size-5" />
    </button>
  );
}

function announce(rows: SortableListProps['rows']): Announcements {
  const nameOf = (id: unknown) => rows.find((row) => row.id === id)?.name ?? '';
  const placeOf = (id: unknown) => `posição ${rows.findIndex((row) => row.id === id) + 1} de ${rows.length}`;
  return {
    onDragStart: ({ active }) => `${nameOf(active.id)}: movendo.`,
    onDragOver: ({ active, over }) => (over ? `${nameOf(active.id)}: ${placeOf(over.id)}.` : undefined),
    onDragEnd: ({ active, over }) => (over ? `${nameOf(active.id)}: agora na ${placeOf(over.id)}.` : undefined),
    onDragCancel: ({ active }) => `${nameOf(active.id)}: de volta ao seu lugar.`,
  };
}
