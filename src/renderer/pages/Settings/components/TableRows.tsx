/*
 * Renders one dining table of the settings list, either as plain text with buttons or as a row of
 * input fields. Neither row keeps state: the parent holds the edited values, gets a complete new
 * object after every input, and decides which of the two rows to show. Both take their shape and
 * status labels from the same two constants, so a table reads the same in either form.
 */
import {
  Badge,
  Button,
  Cell,
  Field,
  IconButton,
  NumberInput,
  Select,
  TableRow,
  TextInput,
  type Tone,
} from '@renderer/ui';
import type { TableSummary } from '@shared/channels/tables';
import type { DiningTable } from '@shared/types/records';
import { Check, Trash2, X } from 'lucide-react';

/** A dining table as it is being edited. `number` and `seats` are null while their fields are empty. */
export interface EditedTable extends Pick<DiningTable, 'id' | 'shape' | 'area'> {
  /**
   * Unlike the label of a stored table, this is never null, because a text field needs a string.
   * An empty string stands for a missing label.
   */
  label: string;
  /**
   * Null lets the user clear the field before typing a new number. The parent has to replace it
   * before it saves the table.
   */
  number: number | null;
  seats: number | null;
}

/**
 * The row for viewing looks up its label here, and the row for editing offers the same entries as
 * options. A shape that isn't listed would be shown as an empty cell.
 */
const SHAPES = [
  { value: 'square', label: 'Quadrada' },
  { value: 'round', label: 'Redonda' },
  { value: 'horizontal', label: 'Retangular (H)' },
  { value: 'vertical', label: 'Retangular (V)' },
] as const;

/**
 * Partial, so a lookup can give undefined. Both rows then show the raw status as the text of the
 * badge. An added status therefore still appears, but without its own label and tone.
 */
const STATUSES: Partial<Record<DiningTable['status'], { label: string; tone: Tone }>> = {
  available: { label: 'Livre', tone: 'success' },
  occupied: { label: 'Ocupada', tone: 'danger' },
  cleaning: { label: 'Limpeza', tone: 'info' },
  reserved: { label: 'Reservada', tone: 'neutral' },
};

interface TableRowViewProps {
  table: TableSummary;
  onEdit: () => void;
  /**
   * Returns `unknown` so that the parent can pass an async function without wrapping it.
   */
  onRemove: () => unknown;
}

/**
 * The cells must be in the same order as the parent's column headings, because nothing else
 * connects the two.
 */
export function TableRowView({ table, onEdit, onRemove }: TableRowViewProps) {
  const { number, label, seats, shape, area, status } = table;
  return (
    <TableRow>
      <Cell className="font-bold">{number}</Cell>
      <Cell className="wrap-anywhere">{label}</Cell>
      <Cell>{seats}</Cell>
      <Cell className="whitespace-nowrap">{SHAPES.find(({ value }) => value === shape)?.label}</Cell>
      <Cell className="wrap-anywhere">{area}</Cell>
      <Cell>
        <Badge tone={STATUSES[status]?.tone}>{STATUSES[status]?.label ?? status}</Badge>
      </Cell>
      <Cell>
        <span className="flex items-center gap-1">
          <Button size="sm" onClick={onEdit} aria-label={`Editar mesa ${number}`}>
            Editar
          </Button>
          <IconButton icon={Trash2} label="Remover" variant="danger" onClick={onRemove} />
        </span>
      </Cell>
    </TableRow>
  );
}

interface TableEditRowProps {
  table: EditedTable;
  /**
   * Passed separately because the status can't be edited and isn't part of `EditedTable`. It is
   * shown only for information.
   */
  status: DiningTable['status'];
  /** The number of columns in the list of tables. This row is a single cell that spans all of them. */
  columns: number;
  /**
   * Gets the whole edited table, not just the field that has changed.
   */
  onChange: (table: EditedTable) => void;
  onCancel: () => void;
}

/** A row with the fields to edit a dining table. It must be inside a `<form>`, which its save button submits. */
export function TableEditRow({ table, status, columns, onChange, onCancel }: TableEditRowProps) {
  // Lays the changed field over the current values. If `number` is 3 and `seats` is 4, typing 6 as
  // the seats passes on a table with number 3 and seats 6.
  const change = (changes: Partial<EditedTable>) => onChange({ ...table, ...changes });
  return (
    <TableRow className="bg-sunken">
      <Cell colSpan={columns} className="py-3">
        <span className="flex flex-wrap items-end gap-3">
          <Field label="Nº" className="w-18">
            <NumberInput nullable value={table.number} onChange={(number) => change({ number })} />
          </Field>
          <Field label="Identificador (Label)" className="flex-1 basis-32">
            <TextInput value={table.label} onChange={(label) => change({ label })} />
          </Field>
          <Field label="Lugares" className="w-18">
            <NumberInput nullable min={1} value={table.seats} onChange={(seats) => change({ seats })} />
          </Field>
          <Field label="Formato" className="w-44">
            <Select options={SHAPES} value={table.shape} onChange={(shape) => change({ shape })} />
          </Field>
          <Field label="Área do Salão" className="flex-1 basis-32">
            <TextInput value={table.area} onChange={(area) => change({ area })} placeholder="Salão, Deck, VIP..." />
          </Field>
          <span className="ml-auto flex h-11 items-center gap-1">
            <Badge>{STATUSES[status]?.label ?? status}</Badge>
            <IconButton icon={Check} label="Salvar" variant="primary" type="submit" />
            <IconButton icon={X} label="Cancelar" onClick={onCancel} />
          </span>
        </span>
      </Cell>
    </TableRow>
  );
}
