/*
 * Draws the tables at their stored positions on a scrollable floor map and lets staff drag them
 * while the map is being edited. Outside editing, a press on a card selects the table; during
 * editing, the wrapper around the card takes the input instead. The component stores no positions:
 * a finished drag is turned into a new position and handed to `onMove`, and the tile stays there
 * only if the caller passes the table back with it.
 */
import {
  type Announcements,
  DndContext,
  KeyboardSensor,
  PointerSensor,
  type ScreenReaderInstructions,
  useDraggable,
  useSensor,
  useSensors,
} from '@dnd-kit/core';
import { CSS } from '@dnd-kit/utilities';
import { cn } from '@renderer/lib';
import type { TableSummary } from '@shared/channels/tables';

import { extentOf, movedBy, sizeOf } from '../floor-plan';
import { TableCard } from './TableCard';

interface TableMapViewProps {
  tables: TableSummary[];
  selectedId: number | undefined;
  onSelect: (table: TableSummary) => void;
  /**
   * Gets the new absolute position, not the distance moved.
   */
  onMove: (id: number, position: Pick<TableSummary, 'posX' | 'posY'>) => void;
  /** True while staff arrange the map: tables can then be dragged, but not opened. */
  isEditing: boolean;
}

/**
 * These texts replace the English defaults of dnd-kit and describe the default keys of its
 * keyboard sensor.
 */
const instructions: ScreenReaderInstructions = {
  draggable: 'Para mover, pressione espaço, use as setas e pressione espaço de novo. Esc cancela.',
};
const announcements: Announcements = {
  onDragStart: () => 'Movendo a mesa.',
  // Returning undefined announces nothing while the table is on its way.
  onDragOver: () => undefined,
  onDragEnd: () => 'Mesa no novo lugar.',
  onDragCancel: () => 'Mesa de volta ao seu lugar.',
};

export function TableMapView({ tables, selectedId, onSelect, onMove, isEditing }: TableMapViewProps) {
  const sensors = useSensors(useSensor(PointerSensor), useSensor(KeyboardSensor));
  return (
    <DndContext
      sensors={sensors}
      accessibility={{ announcements, screenReaderInstructions: instructions }}
      onDragEnd={({ active, delta }) => {
        // `delta` is the distance from where the drag began, so it is added to the position in
        // `tables`. A table at `posX` 100 dragged 30 to the left ends at 70; dragged 130 to the
        // left, it stops at 0.
        const table = tables.find(({ id }) => id === active.id);
        if (table) onMove(table.id, movedBy(table, delta));
      }}
    >
      <section
        aria-label="Mapa do salão"
        className="border-line bg-surface min-h-150 flex-1 overflow-auto rounded-lg border"
      >
        <div
          data-tiles
          style={extentOf(tables)}
          className="relative min-h-full min-w-full border-12 border-transparent bg-[radial-gradient(var(--color-line)_1.5px,transparent_1.5px)] bg-size-[24px_24px]"
        >
          {tables.map((table) => (
            <DraggableTable
              key={table.id}
              table={table}
              selected={table.id === selectedId}
              onClick={() => onSelect(table)}
              isEditing={isEditing}
            />
          ))}
        </div>
      </section>
    </DndContext>
  );
}

interface DraggableTableProps {
  table: TableSummary;
  selected: boolean;
  onClick: () => void;
  isEditing: boolean;
}

/**
 * The drag handlers and ARIA attributes are attached only during editing. Otherwise the wrapper
 * would be a focusable button around the card even when nothing can be moved.
 */
function DraggableTable({ table, selected, onClick, isEditing }: DraggableTableProps) {
  const { setNodeRef, attributes, listeners, transform, isDragging } = useDraggable({
    id: table.id,
    disabled: !isEditing,
  });
  // `left` and `top` hold the known position, and `transform` adds the distance of the drag in
  // progress. While editing, `inert` takes the card out of focus, pointer input and the
  // accessibility tree, so presses reach the wrapper, and the hidden text gives the wrapper its
  // name.
  return (
    <div
      ref={setNodeRef}
      {...(isEditing && { ...attributes, ...listeners })}
      style={{ left: table.posX, top: table.posY, ...sizeOf(table), transform: CSS.Translate.toString(transform) }}
      className={cn(
        'absolute',
        table.shape === 'round' ? 'rounded-full' : 'rounded-lg',
        isEditing && 'cursor-grab touch-none',
        isDragging && 'z-5 cursor-grabbing opacity-60',
      )}
    >
      {isEditing && <span className="sr-only">Mover a mesa {table.number}</span>}
      <div inert={isEditing} className="bg-surface h-full rounded-[inherit]">
        <TableCard isMapView table={table} selected={selected} onClick={onClick} />
      </div>
    </div>
  );
}
